import type { Query } from '../database.ts';
import type { GoogleAccounts } from '../google/accounts.ts';
import { type Answer, type Call, Refusal, readJson } from '../http.ts';
import type { Mailbox } from '../mailbox.ts';
import type { Tokens } from '../tokens.ts';

/** What all requests to the account service use. */
export interface Auth {
  /** Runs one transaction, with the same rights that the hosted service has for accounts. */
  run<T>(work: (query: Query) => Promise<T>): Promise<T>;
  tokens: Tokens;
  mailbox: Mailbox;
  google: GoogleAccounts;
  /** A new email address must be confirmed before the first sign-in. */
  confirmsEmail: boolean;
}

export type AuthRequest = (auth: Auth, call: Call) => Promise<Answer>;

export type Fields = Record<string, unknown>;

export async function readFields(call: Call): Promise<Fields> {
  const body = await readJson(call);
  if (typeof body !== 'object' || body === null || Array.isArray(body))
    throw invalid('The body must be an object.');
  return body as Fields;
}

export function textIn(fields: Fields, name: string): string {
  const value = fields[name];
  if (typeof value !== 'string' || value === '') throw invalid(`"${name}" is missing.`);
  return value;
}

export function objectIn(fields: Fields, name: string): object {
  const value = fields[name] ?? {};
  if (typeof value !== 'object' || Array.isArray(value))
    throw invalid(`"${name}" must be an object.`);
  return value;
}

/** Returns the address in lower case, because addresses are compared that way. */
export function emailIn(fields: Fields): string {
  const email = textIn(fields, 'email').toLowerCase();
  if (!/^[^\s@]+@[^\s@]+$/.test(email))
    throw invalid('Unable to validate email address: invalid format');
  return email;
}

export const invalid = (message: string) => new Refusal(400, 'validation_failed', message);
