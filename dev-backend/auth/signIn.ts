/*
 * Turns a new registration, a password, a refresh token or a one-time code into a session. signUp
 * signs in at once if addresses need no confirmation; otherwise it stores a flow and mails a link.
 * Opening that link leads the app back with a code, which it sends to signIn, where exchangeCode
 * ends the flow. Google sign-ins and password recovery come back through the same exchange.
 */
import { randomUUID } from 'node:crypto';
import { type Answer, type Call, json, Refusal } from '../http.ts';
import { beginFlow, challengeIn, endFlow } from './flows.ts';
import { mailLink } from './links.ts';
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
    // Here a new account would get a session at once, which can't be imitated for a known address,
    // so the refusal is open.
    if (known && isConfirmed) throw alreadyRegistered();
    // Don't reveal to people without access to the address that it has an account.
    if (known?.email_confirmed_at) return json(200, inventUser(email, data));
    // A repeated sign-up before confirmation reuses the account and leads to another mail.
    const user =
      known ??
      (await createUser(query, { email, provider: 'email', data, passwordHash, isConfirmed }));
    if (isConfirmed) return json(200, await startSession(auth, query, user.id, 'password'));
    const challenge = challengeIn(fields);
    await beginFlow(query, { userId: user.id, method: 'email/signup', challenge });
    // If the last mail is under 60 seconds old, this refuses and the flow above is undone with it.
    // recoverPassword uses two transactions instead, to keep its flow.
    await mailLink(auth, query, call, 'signup', user);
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
  // An unknown address, an account without a password and a wrong password all get the same
  // answer.
  if (!account?.hash || !(await isSecret(password, account.hash)))
    throw new Refusal(400, 'invalid_credentials', 'Invalid login credentials');
  // Checked after the password, so only someone who knows it learns that the address is
  // unconfirmed.
  if (!account.isConfirmed) throw new Refusal(400, 'email_not_confirmed', 'Email not confirmed');
  return auth.run((query) => startSession(auth, query, account.id, 'password'));
}

/** Ends a sign-in that led through the browser. */
function exchangeCode(auth: Auth, fields: Fields) {
  // One transaction uses up the code and starts the session, so if the session fails, the app can
  // send the code again.
  return auth.run(async (query) => {
    const { userId, method, accessToken, refreshToken } = await endFlow(
      query,
      textIn(fields, 'auth_code'),
      textIn(fields, 'code_verifier'),
    );
    return {
      ...(await startSession(auth, query, userId, method)),
      provider_token: accessToken,
      provider_refresh_token: refreshToken,
    };
  });
}

/**
 * Nothing is stored, and the id is new on each call. The data is what the request sent, not what
 * the known account holds.
 */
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
