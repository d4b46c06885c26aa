/*
 * Stores accounts in auth.users and their login methods in auth.identities, using the query
 * function that the caller passes in. A new account is first put to the database hook, then
 * inserted, given its identity and read back in the form for the client. Code that calls the
 * saving step directly skips the hook. Expected failures are thrown as a Refusal with a status and
 * a code.
 */
import type { Query } from '../database.ts';
import { Refusal } from '../http.ts';

type Provider = 'email' | 'google';

/** An account in the form that the official client expects. */
export interface User {
  id: string;
  email: string;
  phone: string;
  app_metadata: object;
  user_metadata: object;
  identities: object[];
  email_confirmed_at: Date | null;
}

interface NewUser {
  /**
   * Without an id, the insert lets the database generate one.
   */
  id?: string;
  email: string;
  provider: Provider;
  /** Profile data from the person or from Google. */
  data: object;
  passwordHash?: string;
  isConfirmed: boolean;
}

/**
 * Our database function that can refuse a new account with a reason for the person. The hosted
 * service reads its name from supabase/config.toml.
 */
const HOOK = 'public.before_user_created';

/**
 * Has no "where", so that findUser can append its own. Without identities json_agg gives null,
 * which the coalesce turns into an empty list.
 */
const SELECT_USER = `
  select id, aud, role, coalesce(email, '') as email, coalesce(phone, '') as phone,
    raw_app_meta_data as app_metadata, raw_user_meta_data as user_metadata,
    email_confirmed_at, phone_confirmed_at, last_sign_in_at, created_at, updated_at,
    false as is_anonymous,
    (select coalesce(json_agg(json_build_object(
        'identity_id', identities.id, 'id', provider_id, 'user_id', user_id, 'provider', provider,
        'identity_data', identity_data,
        'created_at', identities.created_at) order by identities.created_at), '[]')
      from auth.identities where user_id = users.id) as identities
  from auth.users`;

/**
 * The column name becomes part of the SQL text, so it must stay limited to these two words; the
 * value is sent as a parameter. Returns undefined if no account matches.
 */
export async function findUser(query: Query, by: 'id' | 'email', value: string) {
  const [user] = await query<User>(`${SELECT_USER} where ${by} = $1`, [value]);
  return user;
}

export async function createUser(query: Query, user: NewUser): Promise<User> {
  const { email, provider, data } = user;
  // Runs before the insert, so a refusal leaves no row behind. The hook sees the same app_metadata
  // that saveUser stores.
  await askHook(query, { email, app_metadata: appDataOf(provider), user_metadata: data });
  return saveUser(query, user);
}

export async function saveUser(query: Query, user: NewUser): Promise<User> {
  const { email, provider, data, passwordHash, isConfirmed } = user;
  const appData = appDataOf(provider);
  // The order must match $1 to $6 in insertUser.
  const id = await insertUser(query, [email, appData, data, passwordHash, isConfirmed, user.id]);
  await addIdentity(query, id, provider, email);
  return findUser(query, 'id', id) as Promise<User>;
}

const appDataOf = (provider: Provider) => ({ provider, providers: [provider] });

/** Empties the same columns as the hosted service. */
export const savePassword = (query: Query, userId: string, hash: string) =>
  query(
    `update auth.users set encrypted_password = $2, confirmation_token = '', recovery_token = '',
       reauthentication_token = '' where id = $1`,
    [userId, hash],
  );

/** Adds Google to an existing account. */
export async function linkGoogle(query: Query, userId: string, email: string) {
  // An identity that exists already keeps its owner. If account A holds this address for Google
  // and B asks for it, A's id comes back and B is refused. Linking it to A again passes.
  if ((await addIdentity(query, userId, 'google', email)) !== userId)
    throw new Refusal(422, 'identity_already_exists', 'Identity is already linked to another user');
  // The list is rebuilt from the identities, so repeating the call adds no duplicates. The
  // operator || replaces only the key "providers": an account with provider "email" keeps that and
  // gets the providers "email" and "google".
  await query(
    `update auth.users set raw_app_meta_data = raw_app_meta_data || jsonb_build_object('providers',
       (select json_agg(provider order by created_at) from auth.identities where user_id = $1))
     where id = $1`,
    [userId],
  );
}

async function askHook(query: Query, user: object) {
  // to_regprocedure gives null for a function that doesn't exist, where a direct call would fail.
  // Without the hook, every account is accepted.
  const [found] = await query<{ exists: boolean }>(
    `select to_regprocedure('${HOOK}(jsonb)') is not null as exists`,
  );
  if (!found?.exists) return;
  const event = { metadata: { name: 'before-user-created' }, user };
  const [row] = await query<{ answer: { error?: { http_code?: number; message: string } } }>(
    `select ${HOOK}($1) as answer`,
    [event],
  );
  const refusal = row?.answer.error;
  if (refusal) throw new Refusal(refusal.http_code ?? 400, 'validation_failed', refusal.message);
}

async function insertUser(query: Query, values: unknown[]): Promise<string> {
  // An address that is taken yields no row instead of an error, so the catch below handles only
  // real failures. An unconfirmed account gets null as its confirmation time.
  const [user] = await query<{ id: string }>(
    `insert into auth.users
       (email, raw_app_meta_data, raw_user_meta_data, encrypted_password, email_confirmed_at, id)
     values ($1, $2, $3, $4, case when $5 then now() end, coalesce($6, gen_random_uuid()))
     on conflict (email) do nothing returning id`,
    values,
  ).catch((error: Error) => {
    // The app doesn't get the reason why a trigger refused the account.
    console.error('[Auth] The account was not saved:', error.message);
    throw new Refusal(500, 'unexpected_failure', 'Database error saving new user');
  });
  if (!user) throw alreadyRegistered();
  return user.id;
}

export const alreadyRegistered = () =>
  new Refusal(422, 'user_already_exists', 'User already registered');

/** Returns the id of the account that has the identity, which may be an older account. */
async function addIdentity(query: Query, userId: string, provider: Provider, email: string) {
  // The update changes nothing, but it makes "returning" deliver the existing row; "do nothing"
  // would return none. The address serves as provider_id for both providers.
  const [identity] = await query<{ owner: string }>(
    `insert into auth.identities (user_id, provider, provider_id, identity_data)
     values ($1, $2, $3, json_build_object('sub', $3::text, 'email', $3::text))
     on conflict (provider, provider_id) do update set provider = excluded.provider
     returning user_id as owner`,
    [userId, provider, email],
  );
  return identity?.owner;
}
