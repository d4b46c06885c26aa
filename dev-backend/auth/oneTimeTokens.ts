import { randomBytes } from 'node:crypto';
import type { Query } from '../database.ts';

/** The keys in links. */
export type Purpose = 'signup' | 'magiclink' | 'recovery' | 'linking';

/** As the hosted service marks the links that lead back to the app which asked for them. */
const MAILED = { signup: 'pkce_', recovery: 'pkce_', magiclink: '', linking: '' };

/** Makes a token that nobody can guess. Only the newest of a kind is good. */
export async function issueToken(query: Query, purpose: Purpose, userId: string): Promise<string> {
  const token = MAILED[purpose] + randomBytes(32).toString('base64url');
  await query(
    `delete from auth.one_time_tokens
     where expires_at < now() or (user_id = $1 and purpose = $2)`,
    [userId, purpose],
  );
  await query(
    `insert into auth.one_time_tokens (token_hash, purpose, user_id, expires_at)
     values ($1, $2, $3, now() + interval '1 hour')`,
    [token, purpose, userId],
  );
  return token;
}

/** Uses a token up, unless the transaction fails; gives whose it was. */
export async function redeemToken(query: Query, purpose: Purpose, token: string) {
  const [found] = await query<{ userId: string }>(
    `delete from auth.one_time_tokens where token_hash = $1 and purpose = $2 and expires_at > now()
     returning user_id as "userId"`,
    [token, purpose],
  );
  return found?.userId;
}
