import type * as phone from './textEdge';

/** Here a style does it, and nothing is copied along. */
export const textEdge: typeof phone.textEdge = '';
