import { buildAndroid } from './buildAndroid.ts';
import { buildWeb } from './buildWeb.ts';

// Before the tests, which find them ready: a build beside the first browsers would starve them.
await buildWeb();
await buildAndroid();
