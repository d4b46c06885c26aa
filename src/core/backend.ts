import type { Answer, Arguments, Database, Procedure } from '@schema';
import { createClient } from '@supabase/supabase-js';
import { type Phrase, tx } from '@/i18n/phrases';
import { onForegroundChange } from '@/platform/system/appState';
import { clientStorage, SESSION_KEY } from './auth/clientStorage';
import { untilSignOut } from './auth/signOutSteps';
import { backendFetch, onEndedToken } from './backendFetch';

/**
 * Creates the ids of everything that begins on this device, such as messages, calls and stories.
 */
export { randomUUID as generateUUID } from '@/platform/crypto/random';

const address = process.env.EXPO_PUBLIC_SUPABASE_URL ?? '';
const anonymousKey = process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY ?? '';

/** "/" means the address that the page was loaded from. */
export const SUPABASE_URL: string =
  address === '/' ? window.location.origin : address.replace(/\/+$/, '');

/** If false, only the demo account works. */
export const isSupabaseConfigured: boolean = anonymousKey !== '';

if (!isSupabaseConfigured)
  console.warn(
    '[Halu] EXPO_PUBLIC_SUPABASE_URL and EXPO_PUBLIC_SUPABASE_ANON_KEY are not set: only the demo works.',
  );

/** The only client, because a second one would compete with it for the session. */
export const supabase = createClient<Database>(
  SUPABASE_URL || 'https://not-configured.invalid',
  anonymousKey || 'not-configured',
  {
    auth: {
      storage: clientStorage,
      storageKey: SESSION_KEY,
      flowType: 'pkce',
      detectSessionInUrl: false,
      // A password reset and a Google sign-in can be pending at the same time.
      experimental: { appendPkceFlowIdToRedirects: true },
    },
    global: { fetch: backendFetch },
  },
);

/** Returns the result of a procedure. Throws if the backend refuses the call. */
export async function callProcedure<Name extends Procedure>(
  name: Name,
  parameters?: Arguments<Name>,
): Promise<Answer<Name>> {
  const { data } = await supabase.rpc(name, parameters).throwOnError();
  // The client infers the type of a result only if the name is written in the call itself.
  return data as unknown as Answer<Name>;
}

/**
 * Calls a procedure from a page that is being closed. The client would first wait for its session,
 * and never send the request.
 */
export function callAsLastWord<Name extends Procedure>(name: Name, parameters: Arguments<Name>) {
  fetch(`${SUPABASE_URL}/rest/v1/rpc/${name}`, {
    method: 'POST',
    keepalive: true,
    headers: {
      apikey: anonymousKey,
      authorization: `Bearer ${supabase.realtime.accessTokenValue}`,
      'content-type': 'application/json',
    },
    body: JSON.stringify(parameters),
  }).catch(() => {}); // The page is closed, so nobody would see the error.
}

// Don't refresh the session in the background, where a phone may interrupt the request and lose the
// new session.
onForegroundChange((inForeground) =>
  inForeground ? supabase.auth.startAutoRefresh() : supabase.auth.stopAutoRefresh(),
);

/**
 * Call this after the backend has refused a request. Another device may have ended this sign-in,
 * which the client notices by asking. Or the device was offline for so long that the client
 * continued without a token. By itself, it would request a new one only after a minute.
 */
export async function renewSession(): Promise<void> {
  Object.assign(supabase.auth, { lastRefreshFailure: null });
  const signIn = untilSignOut();
  const session = await clientStorage.getItem(SESSION_KEY);
  const { error } = await supabase.auth.getUser();
  // If the device's clock was set back, the client still takes the token for valid. So mark it as
  // expired.
  if (error?.code === 'bad_jwt') {
    if (session && session === (await clientStorage.getItem(SESSION_KEY)))
      await clientStorage.setItem(
        SESSION_KEY,
        JSON.stringify({ ...JSON.parse(session), expires_at: 1 }),
      );
    await supabase.auth.getSession();
  }
  // The client removes a session that has ended, but not the session of a deleted account.
  if (error?.code === 'user_not_found' && !signIn.aborted)
    await supabase.auth.signOut({ scope: 'local' });
}
onEndedToken(renewSession);

/** The database's error code for a key that already exists. */
export const ROW_EXISTS = '23505';

/** Whether the person's allowance is used up. The same request succeeds later. */
export const isTooFast = (error: unknown): boolean => (error as { code?: string }).code === 'PT429';

/**
 * Whether the person's token was missing. The client sends requests without it while the sign-in
 * service can't be reached.
 */
export const lacksToken = (error: unknown): boolean =>
  /^permission denied/.test((error as Error).message);

/** How the different runtimes report a missing connection. */
const NO_CONNECTION =
  /network request failed|fetch failed|failed to fetch|networkerror|\bload failed|failed to send a request|loading module .* failed/i;

/**
 * The sign-in service's codes for too many requests. Its messages mention seconds or a "rate
 * limit".
 */
const TOO_OFTEN = /^over_(email_send|request)_rate_limit$/;

/** How the database, Android's files and browsers report that the device is full. */
const DEVICE_FULL = /disk is full|ENOSPC|QuotaExceededError/i;
/**
 * How a database that could not be opened reports it. If there is no space for its log, SQLite
 * reports an I/O error.
 */
const NO_ROOM_TO_OPEN = /disk is full|QuotaExceededError|disk I\/O error/i;
/**
 * Messages that don't help a person. If a server is in trouble, the clients return "{}", "HTTP 522
 * error" or a whole page.
 */
const SAYS_NOTHING = /^(\{\}|HTTP \d+ error)?$|^\s*<|sqlite|edge function/i;

/**
 * Errors of sign-in and storage. With a status of 500 or more, their messages are for programmers.
 */
const SERVICE_ERROR = /^(AuthRetryableFetch|StorageApi)Error$/;

/** Error codes of the database and its API. */
const CODE = /^(PGRST\w+|(?=.*\d)[0-9A-Z]{5})$/;
const OUR_CODE = /^(P0001|P0002|53400|PT\d{3})$/;

/**
 * Whether the backend has refused a request with a sentence of ours. Messages with other codes are
 * for programmers.
 */
export function isRefusal(error: unknown): boolean {
  const { code, message } = Object(error);
  return OUR_CODE.test(code) || (code === '42501' && /\.$/.test(message));
}

/** Whether the device or the browser has no space for more data. */
export function isDeviceFull(error: unknown): boolean {
  const { message, name, cause } = Object(error);
  return DEVICE_FULL.test(`${name} ${message}`) || NO_ROOM_TO_OPEN.test(String(cause));
}

/**
 * The text to show to the person after a failure. Sentences are in English, also those from the
 * backend. If a sentence is among the phrases, it is translated.
 */
export function friendlyError(error: unknown, fallback = 'Something went wrong'): string {
  const { message, code, name, status } = Object(error);
  const text = typeof message === 'string' ? message : '';
  if (TOO_OFTEN.test(code)) return tx('You are doing that too fast. Wait a moment and try again.');
  if (NO_CONNECTION.test(text)) return tx('No connection. Check your internet and try again.');
  if (isDeviceFull(error)) return tx('This device is full. Free up some space and try again.');
  const saysNothing =
    SAYS_NOTHING.test(text) ||
    (SERVICE_ERROR.test(name) && status >= 500) ||
    (CODE.test(code) && !isRefusal(error));
  return tx((saysNothing ? fallback : text) as Phrase);
}
