/*
 * Lets a caller with the service role create, read, change and delete accounts. Nothing here calls
 * requireAdmin, so it has to run before the other functions. Bodies are checked and passwords
 * hashed first; then auth.run does the database work in one transaction, where a thrown Refusal
 * ends the request.
 */
import type { Query } from '../database.ts';
import { type Answer, type Call, json, Refusal } from '../http.ts';
import { type Auth, emailIn, invalid, objectIn, readFields, textIn } from './request.ts';
import { checkNewPassword, hashSecret } from './secrets.ts';
import { findUser, savePassword, saveUser, type User } from './users.ts';

/** Requests with which our own functions manage other people's accounts. */

export function requireAdmin(auth: Auth, call: Call): void {
  if (auth.tokens.caller(call.headers).role !== 'service_role')
    throw new Refusal(403, 'not_admin', 'User not allowed');
}

/** As on the hosted service, this doesn't call the hook that can refuse a sign-up. */
export async function createAccount(auth: Auth, call: Call): Promise<Answer> {
  const fields = await readFields(call);
  const email = emailIn(fields);
  // A falsy id or password becomes undefined, while any other value must be a string. Only a
  // literal true confirms the address; the string "true" does not.
  const account = {
    id: fields.id ? textIn(fields, 'id') : undefined,
    email,
    data: objectIn(fields, 'user_metadata'),
    passwordHash: fields.password ? await hashPassword(textIn(fields, 'password')) : undefined,
    isConfirmed: fields.email_confirm === true,
  };
  return auth.run(async (query) => {
    if (await findUser(query, 'email', email))
      throw new Refusal(
        422,
        'email_exists',
        'A user with this email address has already been registered',
      );
    return json(200, await saveUser(query, { ...account, provider: 'email' }));
  });
}

export const getAccount = (auth: Auth, call: Call): Promise<Answer> =>
  auth.run(async (query) => json(200, await namedUser(query, call)));

/** A new password signs out all devices. */
export async function changeAccount(auth: Auth, call: Call): Promise<Answer> {
  const { password, email, ...others } = await readFields(call);
  // With { password, phone }, phone lands in others and the request is refused rather than half
  // applied.
  if (typeof password !== 'string' || Object.keys(others).length > 0)
    throw invalid('Only the password, and the address with it, can be changed here.');
  const address = email === undefined ? null : emailIn({ email });
  const hash = await hashPassword(password);
  return auth.run(async (query) => {
    const user = await namedUser(query, call);
    if (address) await query('update auth.users set email = $2 where id = $1', [user.id, address]);
    await savePassword(query, user.id, hash);
    // refreshSession and signedIn look up this row, so both refuse the old devices once it is
    // gone.
    await query('delete from auth.sessions where user_id = $1', [user.id]);
    return json(200, user);
  });
}

export const deleteAccount = (auth: Auth, call: Call): Promise<Answer> =>
  auth.run(async (query) => {
    // namedUser comes first so that an unknown id gets a 404, not an empty success.
    await query('delete from auth.users where id = $1', [(await namedUser(query, call)).id]);
    return json(200, {});
  });

function hashPassword(password: string): Promise<string> {
  checkNewPassword(password);
  return hashSecret(password);
}

async function namedUser(query: Query, call: Call): Promise<User> {
  // The id is the last segment of the path: "/users/42" gives "42".
  const user = await findUser(query, 'id', call.path.split('/').at(-1) ?? '');
  if (!user) throw new Refusal(404, 'user_not_found', 'User not found');
  return user;
}
