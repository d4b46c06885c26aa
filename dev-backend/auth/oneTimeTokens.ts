import { createHash, randomBytes } from 'node:crypto';
import type { Query } from '../database.ts';
import { type Fields, invalid, textIn } from './request.ts';
import type { Method } from './sessions.ts';

/** A code that an app exchanges for its session, and the keys in mailed links. */
export type Purpose = 'code' | 'signup' | 'magiclink' | 'recovery' | 'linking';

export interface Details {
  /** What only the app that began can prove, so that a code is worth nothing elsewhere. */
  challenge?: string;
  /** When the app asked for the mail, in milliseconds. */
  begunAt?: number;
  /** The address of the account that was chosen there. */
  google?: string;
  /** The mailed link that led to a code. */
  method?: Method;
}

export interface OneTimeToken {
  userId: string;
  details: Details;
}

/**
 * Makes a token that nobody can guess. Only the newest of a kind is good, except for codes: several
 * devices can be signing in.
 */
export async function issueToken(
  query: Query,
  purpose: Purpose,
  userId: string,
  details: Details = {},
): Promise<string> {
  const token = randomBytes(32).toString('base64url');
  await query(
    `delete from auth.one_time_tokens
     where expires_at < now() or (user_id = $1 and purpose = $2 and purpose <> 'code')`,
    [userId, purpose],
  );
  await query(
    `insert into auth.one_time_tokens (hash, purpose, user_id, details, expires_at)
     values ($1, $2, $3, $4, now() + interval '1 hour')`,
    [hashOf(token), purpose, userId, details],
  );
  return token;
}

/** Uses a token up, unless the transaction fails. */
export async function redeemToken(query: Query, purpose: Purpose, token: string) {
  const [found] = await query<OneTimeToken>(
    `delete from auth.one_time_tokens where hash = $1 and purpose = $2 and expires_at > now()
     returning user_id as "userId", details`,
    [hashOf(token), purpose],
  );
  return found;
}

/** The hash of what the app can prove; an app that cannot hash sends the proof itself. */
export function challengeIn(fields: Fields): string {
  if (!fields.code_challenge)
    throw invalid("Sign-in by link works only with the client option flowType: 'pkce'.");
  const challenge = textIn(fields, 'code_challenge');
  return fields.code_challenge_method === 'plain' ? hashOf(challenge) : challenge;
}

export const hashOf = (text: string) => createHash('sha256').update(text).digest('base64url');
