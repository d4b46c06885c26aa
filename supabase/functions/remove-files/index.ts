/*
 * Serves the handler, reading the environment afresh for each request.
 */
import { handle } from './handler.ts';

Deno.serve((request) => handle(request, Deno.env.toObject()));
