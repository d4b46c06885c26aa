import type { Query } from '../database.ts';
import { type Call, Refusal } from '../http.ts';
import type { Auth } from './request.ts';
import { findUser, type User } from './users.ts';

const TOKEN_LIFE_S = 3600;

interface SessionAnswer {
  access_token: string;
  token_type: 'bearer';
  expires_in: number;
  expires_at: number;
  refresh_token: string;
  user: User;
}

/** How the person has proved who they are. */
export type Method = 'password' | 'otp' | 'oauth' | 'recovery' | 'email/signup' | 'magiclink';

interface Session {
  id: string;
  userId: string;
  amr: object[];
  refreshes: number;
}

const SESSION = `id, user_id as "userId", refreshes, (
  select coalesce(json_agg(json_build_object(
    'method', authentication_method, 'timestamp', extract(epoch from created_at)::int)), '[]')
  from auth.mfa_amr_claims where session_id = sessions.id) as amr`;

/** Signs a device in. The access token contains the method. */
export async function startSession(
  auth: Auth,
  query: Query,
  userId: string,
  method: Method,
): Promise<SessionAnswer> {
  await query('update auth.users set last_sign_in_at = now() where id = $1', [userId]);
  const [claim] = await query<{ id: string }>(
    `with session as (insert into auth.sessions (user_id) values ($1) returning id)
     insert into auth.mfa_amr_claims (session_id, authentication_method)
     select id, $2 from session returning session_id as id`,
    [userId, method],
  );
  const [session] = await query<Session>(`select ${SESSION} from auth.sessions where id = $1`, [
    claim?.id,
  ]);
  return describe(auth, query, session as Session);
}

/**
 * A refresh token is valid once, but the response can be lost. So the previous token returns the
 * same session again until the new one is used. An older token must have been copied, and ends the
 * session.
 */
export async function refreshSession(auth: Auth, refreshToken: string): Promise<SessionAnswer> {
  const { session_id, refreshes } = auth.tokens.check(refreshToken);
  if (typeof refreshes !== 'number') throw refuse('not_found', 'Refresh Token Not Found');

  const current = await auth.run(async (query) => {
    const [session] = await query<Session>(
      `update auth.sessions set refreshes = $2::int + 1, updated_at = now()
       where id = $1 and $2::int in (refreshes, refreshes - 1) returning ${SESSION}`,
      [session_id, refreshes],
    );
    return session && describe(auth, query, session);
  });
  if (current) return current;

  const [ended] = await auth.run((query) =>
    query('delete from auth.sessions where id = $1 returning id', [session_id]),
  );
  throw ended
    ? refuse('already_used', 'Already Used')
    : refuse('not_found', 'Refresh Token Not Found');
}

const refuse = (code: string, reason: string) =>
  new Refusal(400, `refresh_token_${code}`, `Invalid Refresh Token: ${reason}`);

/** Returns the caller's account and session, if that device is still signed in. */
export async function signedIn(auth: Auth, call: Call): Promise<{ user: User; sessionId: string }> {
  const { sub, session_id } = auth.tokens.caller(call.headers);
  if (!sub || !session_id) throw new Refusal(403, 'bad_jwt', 'invalid claim: missing sub claim');
  return auth.run(async (query) => {
    const user = await findUser(query, 'id', sub);
    if (!user)
      throw new Refusal(403, 'user_not_found', 'User from sub claim in JWT does not exist');
    const [session] = await query('select from auth.sessions where id = $1', [session_id]);
    if (!session)
      throw new Refusal(
        403,
        'session_not_found',
        'Session from session_id claim in JWT does not exist',
      );
    return { user, sessionId: session_id };
  });
}

async function describe(auth: Auth, query: Query, session: Session): Promise<SessionAnswer> {
  const user = (await findUser(query, 'id', session.userId)) as User;
  const now = Math.floor(Date.now() / 1000);
  const expiresAt = now + TOKEN_LIFE_S;
  return {
    access_token: auth.tokens.sign({
      sub: user.id,
      role: 'authenticated',
      aud: 'authenticated',
      iat: now,
      exp: expiresAt,
      session_id: session.id,
      email: user.email,
      phone: user.phone,
      app_metadata: user.app_metadata,
      user_metadata: user.user_metadata,
      is_anonymous: false,
      aal: 'aal1',
      amr: session.amr,
    }),
    token_type: 'bearer',
    expires_in: TOKEN_LIFE_S,
    expires_at: expiresAt,
    // Only counted, not stored. As an access token, it has the rights of a signed-out caller.
    refresh_token: auth.tokens.sign({
      role: 'anon',
      session_id: session.id,
      refreshes: session.refreshes,
    }),
    user,
  };
}
