import { digest, getRandomValues, randomUUID as newUUID } from 'expo-crypto';

// The phone's engine has none, and the backend client would make its secrets without it from
// numbers that can be guessed.
Object.assign(globalThis, { crypto: { getRandomValues, randomUUID: newUUID, subtle: { digest } } });

/** For secrets too. */
export const randomBytes = (length: number): Uint8Array => getRandomValues(new Uint8Array(length));

export const randomUUID = (): string => newUUID();
