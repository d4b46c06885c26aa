import { keepTimersRunning } from '@/platform/calls/inBackground';
import { inTime } from '@/platform/network/inTime';
import { clientStorage, SESSION_KEY } from './auth/clientStorage';
import { untilSignOut } from './auth/signOutSteps';
import { noticeServerTime } from './serverClock';

/** Timeout for a response, because a connection can be lost without an error. */
const ANSWER_LIMIT_MS = 20_000;
/**
 * Timeout for reading a response, because a connection can also be lost in the middle. A long
 * response takes its time on a slow connection.
 */
const READING_LIMIT_MS = 5 * 60_000;
/**
 * Large requests get a longer timeout, which is enough at 8 kbit/s. A message to 250 devices has
 * 100 kB.
 */
const SLOWEST_BYTES_PER_MS = 1;

/** The only requests, besides signing in, that are sent without an account. */
const WITHOUT_ACCOUNT = /\/(rpc\/username_available|functions\/v1\/device-link)$/;

/** Procedures that only read. */
const READING = /\/rpc\/(space_)?(get|list|my|search)_/;
/**
 * These requests don't wait for other reads. They load the devices for which a message or a call is
 * encrypted, or a ringing call.
 */
const URGENT = /\/(rpc\/get_(conversation_devices|device_keys|ringing_call)|call_sessions)(\?|$)/;
/**
 * The server handles ten requests of an account at a time, and the account may have other devices.
 * Android sends five at a time to one host, so this leaves one free for a message.
 */
const READINGS_AT_ONCE = 4;

/** Status of the eleventh request, which the server refuses before it has done anything. */
const TOO_MANY_AT_ONCE = 423;
const PAUSE_MS = 250;
/** How long to retry. The server stops the ten other requests sooner, after 8 seconds. */
const PATIENCE_MS = 20_000;

const refusalListeners = new Set<() => void>();

/**
 * Calls the listener when the backend refuses a request. After this sign-in has ended, it refuses
 * all.
 */
export const onRefusal = (listener: () => void): void => void refusalListeners.add(listener);

let renewEnded = async () => {};

/**
 * Sets the function that renews an expired token. It is called when the server reports the expiry,
 * because a device whose clock was set back would not notice it.
 */
export const onEndedToken = (renew: () => Promise<void>): void => {
  renewEnded = renew;
};

/**
 * Sends every request to the backend, but none without an account. Work that a signed-out account
 * has left running gets a refusal here.
 */
export const backendFetch: typeof fetch = async (input, init) => {
  const address = String(input);
  if (address.endsWith('/auth/v1/user')) return askForUser(input, init);
  if (address.endsWith('grant_type=refresh_token')) return renewToken(input, init);
  if (address.includes('/auth/v1/')) return countingFromNow(await fetchInTime(input, init));
  const isReading =
    address.includes('/rest/v1/') &&
    (!isChange(init) || READING.test(address)) &&
    !URGENT.test(address);
  const send = (request = init) =>
    isReading ? inTurn(() => ask(input, request)) : ask(input, request);
  const signIn = untilSignOut();
  const response = await send();
  if (response.status !== 401 && response.status !== 403) return response;
  const renewed = signIn.aborted ? null : await withNewToken(init);
  if (renewed) return send(renewed);
  for (const tell of refusalListeners) tell();
  return response;
};

/**
 * Returns the request with a newer token, or null if there is none. When a person connects Google
 * or a phone number, this device gets a new sign-in, and the server ends the old one, also for
 * requests that are being sent.
 */
async function withNewToken(init?: RequestInit): Promise<RequestInit | null> {
  const stored = JSON.parse((await clientStorage.getItem(SESSION_KEY)) ?? '{}');
  const isGood = stored.expires_at * 1000 > Date.now();
  const headers = new Headers(init?.headers);
  const token = `Bearer ${stored.access_token}`;
  // Without a token of the person, the client sends its own key.
  const others = [token, `Bearer ${headers.get('apikey')}`];
  if (!isGood || others.includes(headers.get('authorization') ?? '')) return null;
  headers.set('authorization', token);
  return { ...init, headers };
}

const isChange = (init?: RequestInit) => !['GET', 'HEAD'].includes(init?.method ?? 'GET');

const waiting: (() => void)[] = [];
let readings = 0;

/** Limits the number of simultaneous reads, so that other requests don't have to wait for them. */
async function inTurn(read: () => Promise<Response>): Promise<Response> {
  if (readings < READINGS_AT_ONCE) readings++;
  else await new Promise<void>((begin) => waiting.push(begin));
  try {
    return await read();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else readings--;
  }
}

async function ask(...[input, init]: Parameters<typeof fetch>): Promise<Response> {
  const address = String(input);
  const givesUpAt = performance.now() + PATIENCE_MS;
  while (true) {
    const mayLeave = WITHOUT_ACCOUNT.test(address) || (await clientStorage.getItem(SESSION_KEY));
    if (!mayLeave) return notSignedIn();
    if (!address.includes('/rest/v1/')) return askOtherService(input, init);
    const response = await askDatabase(input, init);
    if (await isRefusedAs(/JWT expired/, response)) await renewEnded();
    if (!(await isTooEarly(response)) || performance.now() > givesUpAt) return response;
    // The app may be in the background, where Android stops timers.
    const letTimersRest = keepTimersRunning();
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    letTimersRest();
  }
}

/**
 * Whether the server has refused the request before doing anything. This also happens if the API's
 * clock is behind the sign-in service's clock.
 */
const isTooEarly = async (response: Response): Promise<boolean> =>
  response.status === TOO_MANY_AT_ONCE || (await isRefusedAs(/issued at future/, response));

const isRefusedAs = async (reason: RegExp, response: Response): Promise<boolean> =>
  response.status === 401 && reason.test(await response.text());

/**
 * The sign-in service ends a session with one of these statuses and a code of its own, such as
 * "refresh_token_not_found".
 */
const SESSION_REFUSALS = [400, 401, 403];
const SERVICE_CODE = /^[a-z]+(_[a-z]+)+$/;

/**
 * Renews the session's token. Returns a 503 unless the response comes from the sign-in service,
 * because the client then retries. After any other refusal it would end the session, also when too
 * many phones share an address, the plan is used up, the project is paused or a company's filter
 * answers.
 */
const renewToken: typeof fetch = async (input, init) => {
  const response = await fetchInTime(input, init);
  const answer = Object(await response.json().catch(() => null));
  const isFromService = response.ok
    ? 'access_token' in answer
    : SESSION_REFUSALS.includes(response.status) &&
      SERVICE_CODE.test(answer.error_code ?? answer.code);
  return isFromService ? countingFromNow(response) : new Response(null, { status: 503 });
};

/**
 * Asks the sign-in service for the account. If it refuses because the sign-in has ended, the client
 * ends its current session, even if that belongs to a newer sign-in. So this aborts the request at
 * sign-out. If connecting Google or a phone number has replaced the sign-in, it returns a 503, after
 * which the client keeps the session.
 */
const askForUser: typeof fetch = async (input, init) => {
  const response = await fetchInTime(input, { ...init, signal: untilSignOut() });
  const isOutdated = response.status === 403 && (await withNewToken(init)) !== null;
  return isOutdated ? new Response(null, { status: 503 }) : response;
};

/** A response that the clients of the database, the storage and the functions understand. */
const notSignedIn = () =>
  new Response('{"code":"42501","message":"Not signed in","error":"Not signed in"}', {
    status: 401,
    headers: { 'content-type': 'application/json' },
  });

/**
 * Responses of the storage and the functions don't set the clock, because they can come from a
 * cache.
 */
const askOtherService: typeof fetch = (input, init) => {
  const request = { ...init, signal: init?.signal ?? untilSignOut() };
  // Downloads have no timeout here, because a file may take long and is not text.
  return isChange(init) ? fetchInTime(input, request, READING_LIMIT_MS) : fetch(input, request);
};

const askDatabase: typeof fetch = async (input, init) => {
  const response = await fetchInTime(input, init, READING_LIMIT_MS);
  const { ok, headers } = response;
  const time = Date.parse(headers.get('date') ?? '');
  // Other responses can come from a hotel's sign-in page or a filter, and a wrong time would delete
  // messages.
  if (time && ok && headers.get('content-type')?.includes('json')) noticeServerTime(time);
  return response;
};

/**
 * Returns the response once its whole body was read, and otherwise fails as without a connection.
 *
 * @param readingLimitMs for the body. Without it, reading is part of the first limit.
 */
export const fetchInTime = (
  input: RequestInfo | URL,
  init?: RequestInit,
  readingLimitMs?: number,
): Promise<Response> =>
  inTime(answerLimitMs(init?.body), init?.signal, async (signal, restart) => {
    const response = await fetch(input, { ...init, signal });
    if (readingLimitMs) restart(readingLimitMs);
    const text = await response.text().catch(lostLine);
    response.text = async () => text;
    response.json = async () => JSON.parse(text);
    return response;
  });

function answerLimitMs(body: RequestInit['body']): number {
  const { length, byteLength, size } = Object(body);
  const bytes = byteLength ?? size ?? length ?? 0;
  return Math.max(ANSWER_LIMIT_MS, bytes / SLOWEST_BYTES_PER_MS);
}

/** Reports an interrupted response in the same way in all runtimes. */
const lostLine = (cause: unknown) => {
  throw new TypeError('Network request failed', { cause });
};

/**
 * Removes the expiry time from a new session, so that the client computes it with the device's
 * clock. By the server's time, a device whose clock is an hour ahead would take the session for
 * expired, and a device whose clock is behind would use it long after its end.
 */
function countingFromNow(response: Response): Response {
  const read = response.json.bind(response);
  response.json = async () => ({ ...(await read()), expires_at: undefined });
  return response;
}
