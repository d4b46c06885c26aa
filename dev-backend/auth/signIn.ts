import { randomUUID } from 'node:crypto';
import { type Answer, type Call, json, Refusal } from '../http.ts';
import { mailLink } from './links.ts';
import { challengeIn, hashOf, redeemToken } from './oneTimeTokens.ts';
import {
  type Auth,
  emailIn,
  type Fields,
  invalid,
  objectIn,
  readFields,
  textIn,
} from './request.ts';
import { checkNewPassword, hashSecret, isSecret } from './secrets.ts';
import { refreshSession, startSession } from './sessions.ts';
import { alreadyRegistered, createUser, findUser } from './users.ts';

/** A mailed link opens for an hour, but signs in only this soon after it was asked for. */
const FLOW_LIFE_MS = 5 * 60_000;

export async function signUp(auth: Auth, call: Call): Promise<Answer> {
  const fields = await readFields(call);
  const email = emailIn(fields);
  const data = objectIn(fields, 'data');
  const password = textIn(fields, 'password');
  checkNewPassword(password);
  const passwordHash = await hashSecret(password);
  const isConfirmed = !auth.confirmsEmail;

  return auth.run(async (query) => {
    const known = await findUser(query, 'email', email);
    if (known && isConfirmed) throw alreadyRegistered();
    // Whoever has no access to the address does not learn that it has an account.
    if (known?.email_confirmed_at) return json(200, inventUser(email, data));
    const user =
      known ??
      (await createUser(query, { email, provider: 'email', data, passwordHash, isConfirmed }));
    if (isConfirmed) return json(200, await startSession(auth, query, user.id, 'password'));
    await mailLink(auth, query, call, 'signup', user, challengeIn(fields));
    return json(200, user);
  });
}

export async function signIn(auth: Auth, call: Call): Promise<Answer> {
  const fields = await readFields(call);
  switch (call.query.get('grant_type')) {
    case 'password':
      return json(200, await signInWithPassword(auth, fields));
    case 'refresh_token':
      return json(200, await refreshSession(auth, textIn(fields, 'refresh_token')));
    case 'pkce':
      return json(200, await exchangeCode(auth, fields));
    default:
      throw invalid('unsupported_grant_type');
  }
}

async function signInWithPassword(auth: Auth, fields: Fields) {
  const email = emailIn(fields);
  const password = textIn(fields, 'password');
  const [account] = await auth.run((query) =>
    query<{ id: string; hash: string | null; isConfirmed: boolean }>(
      `select id, encrypted_password as hash, email_confirmed_at is not null as "isConfirmed"
       from auth.users where email = $1`,
      [email],
    ),
  );
  if (!account?.hash || !(await isSecret(password, account.hash)))
    throw new Refusal(400, 'invalid_credentials', 'Invalid login credentials');
  if (!account.isConfirmed) throw new Refusal(400, 'email_not_confirmed', 'Email not confirmed');
  return auth.run((query) => startSession(auth, query, account.id, 'password'));
}

/** The end of a sign-in that led through the browser. */
function exchangeCode(auth: Auth, fields: Fields) {
  return auth.run(async (query) => {
    const code = await redeemToken(query, 'code', textIn(fields, 'auth_code'));
    if (!code)
      throw new Refusal(
        404,
        'flow_state_not_found',
        'invalid flow state, no valid flow state found',
      );
    if (Date.now() - (code.details.begunAt ?? Date.now()) > FLOW_LIFE_MS)
      throw new Refusal(422, 'flow_state_expired', 'invalid flow state, flow state has expired');
    // This undoes the redeeming: the code stays good for the app that began.
    if (code.details.challenge !== hashOf(textIn(fields, 'code_verifier')))
      throw new Refusal(
        400,
        'bad_code_verifier',
        'code challenge does not match previously saved code verifier',
      );
    const { google, method = 'otp' } = code.details;
    if (!google) return startSession(auth, query, code.userId, method);
    return {
      ...(await startSession(auth, query, code.userId, 'oauth')),
      provider_token: auth.google.issue('access', google),
      provider_refresh_token: auth.google.issue('refresh', google),
    };
  });
}

const inventUser = (email: string, data: object) => ({
  id: randomUUID(),
  aud: 'authenticated',
  role: 'authenticated',
  email,
  phone: '',
  app_metadata: { provider: 'email', providers: ['email'] },
  user_metadata: data,
  identities: [],
  created_at: new Date(),
});
