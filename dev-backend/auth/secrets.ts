import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { Refusal } from '../http.ts';

const derive = promisify<string, Buffer, number, Buffer>(scrypt);

const SHORTEST_PASSWORD = 8;
/** The hosted service hashes no more bytes than this. */
const LONGEST_PASSWORD_BYTES = 72;

export function checkNewPassword(password: string) {
  if (password.length < SHORTEST_PASSWORD)
    throw weak(`Password should be at least ${SHORTEST_PASSWORD} characters.`);
  if (Buffer.byteLength(password) > LONGEST_PASSWORD_BYTES)
    throw weak(`Password cannot be longer than ${LONGEST_PASSWORD_BYTES} characters.`);
}

/** Slow on purpose, because somebody with a copy of the database could guess short secrets. */
export async function hashSecret(secret: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(secret, salt, 32);
  return `${salt.toString('base64url')}.${key.toString('base64url')}`;
}

export async function isSecret(secret: string, hash: string): Promise<boolean> {
  const [salt = '', key = ''] = hash.split('.');
  const given = await derive(secret, Buffer.from(salt, 'base64url'), 32);
  return timingSafeEqual(given, Buffer.from(key, 'base64url'));
}

const weak = (message: string) => new Refusal(422, 'weak_password', message);
