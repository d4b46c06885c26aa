import { digest, getRandomValues, randomUUID as newUUID } from 'expo-crypto';

// React Native has no `crypto` object. Without it, the backend client would create its secrets from
// predictable random numbers.
Object.assign(globalThis, { crypto: { getRandomValues, randomUUID: newUUID, subtle: { digest } } });

/** Cryptographically secure, so suitable for secrets. */
export const randomBytes = (length: number): Uint8Array => getRandomValues(new Uint8Array(length));

export const randomUUID = (): string => newUUID();
