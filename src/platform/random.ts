/*
 * Supplies random bytes and new UUIDs from expo-crypto on the phone.
 */
import { getRandomValues, randomUUID as newUUID } from 'expo-crypto';

/** For secrets too. */
export const randomBytes = (length: number): Uint8Array => getRandomValues(new Uint8Array(length));

export const randomUUID = (): string => newUUID();
