import { buildAndroid } from './buildAndroid.ts';
import { buildWeb } from './buildWeb.ts';

// Built before the tests start, because a build would slow down the first browsers too much.
await buildWeb();
await buildAndroid();
