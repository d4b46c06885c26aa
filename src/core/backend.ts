import type { Answer, Arguments, Database, Procedure } from '@schema';
import { createClient } from '@supabase/supabase-js';
import { type Phrase, tx } from '@/i18n/phrases';
import { onForegroundChange } from '@/platform/system/appState';
import { clientStorage, SESSION_KEY } from './auth/clientStorage';
import { untilSignOut } from './auth/signOutSteps';
import { backendFetch, onEndedToken } from './backendFetch';

/** The id of everything that this device names itself: messages, calls, stories. */
export { randomUUID as generateUUID } from '@/platform/crypto/random';

const address = process.env.EXPO_PUBLIC_SUPABASE_URL ?? '';
const anonymousKey = process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY ?? '';

/** "/" stands for the address from which the page came. */
export const SUPABASE_URL: string =
  address === '/' ? window.location.origin : address.replace(/\/+$/, '');

/** Without it, only the demo account works. */
export const isSupabaseConfigured: boolean = anonymousKey !== '';

if (!isSupabaseConfigured)
  console.warn(
    '[Halu] EXPO_PUBLIC_SUPABASE_URL and EXPO_PUBLIC_SUPABASE_ANON_KEY are not set: only the demo works.',
  );

/** The only client: a second one would fight with it for the session. */
export const supabase = createClient<Database>(
  SUPABASE_URL || 'https://not-configured.invalid',
  anonymousKey || 'not-configured',
  {
    auth: {
      storage: clientStorage,
      storageKey: SESSION_KEY,
      flowType: 'pkce',
      detectSessionInUrl: false,
      // A reset mail and a Google sign-in can be under way at the same time.
      experimental: { appendPkceFlowIdToRedirects: true },
    },
    global: { fetch: backendFetch },
  },
);

/** Gives the answer of a procedure; a refusal is thrown. */
export async function callProcedure<Name extends Procedure>(
  name: Name,
  parameters?: Arguments<Name>,
): Promise<Answer<Name>> {
  const { data } = await supabase.rpc(name, parameters).throwOnError();
  // The client works an answer's type out only where the name stands in the call itself.
  return data as unknown as Answer<Name>;
}

/** From a page that is ending. The client would wait for its session first, and never get to send. */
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
  }).catch(() => {}); // Nobody is left to be told.
}

// In the background, a phone may cut a refresh off and lose the new session with it.
onForegroundChange((inForeground) =>
  inForeground ? supabase.auth.startAutoRefresh() : supabase.auth.stopAutoRefresh(),
);

/**
 * For whoever was refused. Another device may have ended this sign-in, which the client finds out by
 * asking. Or the line was away for so long that the client went on without its token: by itself, it
 * would ask for a new one only after a minute.
 */
export async function renewSession(): Promise<void> {
  Object.assign(supabase.auth, { lastRefreshFailure: null });
  const signIn = untilSignOut();
  const session = await clientStorage.getItem(SESSION_KEY);
  const { error } = await supabase.auth.getUser();
  // By a clock that was set back the token is still good, and the client would go on with it.
  if (error?.code === 'bad_jwt') {
    if (session && session === (await clientStorage.getItem(SESSION_KEY)))
      await clientStorage.setItem(
        SESSION_KEY,
        JSON.stringify({ ...JSON.parse(session), expires_at: 1 }),
      );
    await supabase.auth.getSession();
  }
  // The client gives up a session that has ended, but not that of a deleted account.
  if (error?.code === 'user_not_found' && !signIn.aborted)
    await supabase.auth.signOut({ scope: 'local' });
}
onEndedToken(renewSession);

/** The database's code for a key that is taken. */
export const ROW_EXISTS = '23505';

/** The person's allowance is used up; the same request succeeds later. */
export const isTooFast = (error: unknown): boolean => (error as { code?: string }).code === 'PT429';

/** While the sign-in service can't be reached, the client sends requests without the person's token. */
export const lacksToken = (error: unknown): boolean =>
  /^permission denied/.test((error as Error).message);

/** Each runtime has its own words for it. */
const NO_CONNECTION =
  /network request failed|fetch failed|failed to fetch|networkerror|\bload failed|failed to send a request|loading module .* failed/i;

/** The sign-in service names seconds, or a "rate limit". */
const TOO_OFTEN = /^over_(email_send|request)_rate_limit$/;

/** In the words of the database, of Android's files, and of a browser whose storage is used up. */
const DEVICE_FULL = /disk is full|ENOSPC|QuotaExceededError/i;
/** Why a database did not open. Without room for its log, SQLite speaks of an I/O error. */
const NO_ROOM_TO_OPEN = /disk is full|QuotaExceededError|disk I\/O error/i;
/** To a person. "{}", "HTTP 522 error" or a whole page: the clients make that of a server in trouble. */
const SAYS_NOTHING = /^(\{\}|HTTP \d+ error)?$|^\s*<|sqlite|edge function/i;

/** Of sign-in and storage. With a status of 500 or more they speak to programmers, too. */
const SERVICE_ERROR = /^(AuthRetryableFetch|StorageApi)Error$/;

/** Of the database and its API. */
const CODE = /^(PGRST\w+|(?=.*\d)[0-9A-Z]{5})$/;
const OUR_CODE = /^(P0001|P0002|53400|PT\d{3})$/;

/** The backend has refused in a sentence of ours. Under other codes it speaks to programmers. */
export function isRefusal(error: unknown): boolean {
  const { code, message } = Object(error);
  return OUR_CODE.test(code) || (code === '42501' && /\.$/.test(message));
}

/** The device, or the browser, has no room for more data. */
export function isDeviceFull(error: unknown): boolean {
  const { message, name, cause } = Object(error);
  return DEVICE_FULL.test(`${name} ${message}`) || NO_ROOM_TO_OPEN.test(String(cause));
}

/**
 * What to tell the person about a failure. Sentences come in English, from the backend too; those
 * among the phrases are said in the person's language.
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
