import { createHash, randomBytes } from 'node:crypto';
import type { Query } from '../database.ts';

/** What the token in a link is for. */
export type Purpose = 'signup' | 'magiclink' | 'recovery' | 'linking';

/** Token prefixes. The hosted service marks links that lead back to the app that requested them. */
const MAILED = { signup: 'pkce_', recovery: 'pkce_', magiclink: '', linking: '' };

/** The hosted service stores one token for both, so a new one of either kind replaces the last. */
const RECOVERY: Purpose[] = ['recovery', 'magiclink'];

/** Creates a random token. Only the newest token of each kind is valid. */
export async function issueToken(
  query: Query,
  purpose: Purpose,
  userId: string,
  token = MAILED[purpose] + randomBytes(32).toString('base64url'),
): Promise<string> {
  const isRecovery = RECOVERY.includes(purpose);
  await query(
    `delete from auth.one_time_tokens
     where expires_at < now() or (user_id = $1 and purpose = any ($2))`,
    [userId, isRecovery ? RECOVERY : [purpose]],
  );
  if (isRecovery)
    await query('update auth.users set recovery_token = $2 where id = $1', [userId, token]);
  await query(
    `insert into auth.one_time_tokens (token_hash, purpose, user_id, expires_at)
     values ($1, $2, $3, now() + interval '1 hour')`,
    [token, purpose, userId],
  );
  return token;
}

/** Uses a token up, unless the transaction fails, and returns the user id. */
export async function redeemToken(query: Query, purpose: Purpose, token: string) {
  const [found] = await query<{ userId: string }>(
    `delete from auth.one_time_tokens where token_hash = $1 and purpose = $2 and expires_at > now()
     returning user_id as "userId"`,
    [token, purpose],
  );
  return found?.userId;
}

/** Token of a link that also works by a code, which is typed together with the email address. */
export const tokenOfCode = (email: string, code: string): string =>
  createHash('sha224')
    .update(email + code)
    .digest('hex');

/** Uses up an emailed code and the link of the same email. Returns the user id. */
export async function redeemCode(query: Query, email: string, code: string) {
  const [found] = await query<{ userId: string }>(
    `update auth.users set recovery_token = ''
     where email = $1 and recovery_token = $2 and recovery_sent_at > now() - interval '1 hour'
     returning id as "userId"`,
    [email, tokenOfCode(email, code)],
  );
  if (found) await query('delete from auth.one_time_tokens where user_id = $1', [found.userId]);
  return found?.userId;
}
