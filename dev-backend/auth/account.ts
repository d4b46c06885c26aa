/*
 * Lets signed-in users read and change their own account and end their sessions. Each request
 * first goes through signedIn, whose user and session ids then limit what the database statements
 * touch. Changes to the password, the phone number and the metadata can come in one request, and
 * are handled in that order.
 */
import { type Answer, type Call, json, Refusal } from '../http.ts';
import { askForPhone } from './phone.ts';
import { type Auth, invalid, objectIn, readFields, textIn } from './request.ts';
import { checkNewPassword, hashSecret, isSecret } from './secrets.ts';
import { signedIn } from './sessions.ts';
import { findUser, savePassword } from './users.ts';

/** Postgres' error code for an exception that one of our triggers raises. */
const RAISED = 'P0001';

export async function getUser(auth: Auth, call: Call): Promise<Answer> {
  return json(200, (await signedIn(auth, call)).user);
}

/**
 * The metadata is saved last, so a refused password or phone number leaves it unchanged. The new
 * object is merged into the stored one: adding a theme keeps the display name, and a key that
 * exists in both takes the new value.
 */
export async function changeUser(auth: Auth, call: Call): Promise<Answer> {
  const { user, sessionId } = await signedIn(auth, call);
  const fields = await readFields(call);
  if (fields.email) throw invalid('An e-mail address cannot be changed here.');
  if (fields.password) await changePassword(auth, user.id, sessionId, textIn(fields, 'password'));
  if (fields.phone) await askForPhone(auth, user.id, textIn(fields, 'phone'));
  return auth.run(async (query) => {
    await query(
      `update auth.users set raw_user_meta_data = raw_user_meta_data || $2, updated_at = now()
       where id = $1`,
      [user.id, objectIn(fields, 'data')],
    );
    // Read within the same run, so the answer already holds the changes.
    return json(200, await findUser(query, 'id', user.id));
  });
}

/** Also signs out all other devices, because one of them may be why the password is changed. */
async function changePassword(auth: Auth, userId: string, sessionId: string, password: string) {
  // Comes first, so an unacceptable password costs neither a query nor a hash.
  checkNewPassword(password);
  const [account] = await auth.run((query) =>
    query<{ hash: string | null }>(
      'select encrypted_password as hash from auth.users where id = $1',
      [userId],
    ),
  );
  // An account without a password hash has nothing to compare, so it can set its first password
  // here.
  if (account?.hash && (await isSecret(password, account.hash)))
    throw new Refusal(
      422,
      'same_password',
      'New password should be different from the old password.',
    );
  // Hashed before the run starts, so that the database does not wait for it.
  const hash = await hashSecret(password);
  const saved = auth.run(async (query) => {
    await savePassword(query, userId, hash);
    // Runs together with saving the password, and spares the session that made the request.
    await query('delete from auth.sessions where user_id = $1 and id <> $2', [userId, sessionId]);
  });
  await saved.catch((error) => {
    // The app doesn't get the reason why a trigger refused the change.
    if (error.code !== RAISED) throw error;
    // The trigger's message is dropped here, and the client gets a general one with status 500.
    throw new Refusal(500, 'unexpected_failure', 'Unexpected failure, please check server logs');
  });
}

/**
 * The scope "local" deletes the current session and "others" deletes the rest. Any other value, or
 * none, falls to the else branch and deletes them all. The user's id limits each case to the
 * caller's own sessions.
 */
export async function signOut(auth: Auth, call: Call): Promise<Answer> {
  const { user, sessionId } = await signedIn(auth, call);
  await auth.run((query) =>
    query(
      `delete from auth.sessions where user_id = $1
       and case $3 when 'local' then id = $2 when 'others' then id <> $2 else true end`,
      [user.id, sessionId, call.query.get('scope')],
    ),
  );
  return { status: 204 };
}
