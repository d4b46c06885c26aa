/*
 * Serves the handler to browsers, with the environment variables as its settings.
 */
import { allowBrowsers } from '../_shared/allowBrowsers.ts';
import { handle } from './handler.ts';

Deno.serve(allowBrowsers((request) => handle(request, Deno.env.toObject())));
