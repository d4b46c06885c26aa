/*
 * Takes random bytes and ids from the browser's own `crypto` object.
 */
import type * as phone from './random';

export const randomBytes: typeof phone.randomBytes = (length) =>
  crypto.getRandomValues(new Uint8Array(length));

export const randomUUID: typeof phone.randomUUID = () => crypto.randomUUID();
