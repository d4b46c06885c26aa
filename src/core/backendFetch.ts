import { keepTimersRunning } from '@/platform/calls/inBackground';
import { inTime } from '@/platform/network/inTime';
import { clientStorage, SESSION_KEY } from './auth/clientStorage';
import { untilSignOut } from './auth/signOutSteps';
import { noticeServerTime } from './serverClock';

/** A line can be lost without a word; then a request would wait for ever. */
const ANSWER_LIMIT_MS = 20_000;
/** Also in the middle of an answer. A long one takes its time on a slow line. */
const READING_LIMIT_MS = 5 * 60_000;
/** A large request needs longer to be sent, here over 8 kbit/s. A message to 250 devices has 100 kB. */
const SLOWEST_BYTES_PER_MS = 1;

/** All that is asked of the backend, besides signing in, before there is an account. */
const WITHOUT_ACCOUNT = /\/(rpc\/username_available|functions\/v1\/device-link)$/;

/** Procedures that only read. */
const READING = /\/rpc\/(space_)?(get|list|my|search)_/;
/** The devices for which a message or a call is encrypted, and a ringing call, don't wait for other reads. */
const URGENT = /\/(rpc\/get_(conversation_devices|device_keys|ringing_call)|call_sessions)(\?|$)/;
/**
 * The server works on ten requests of an account at a time, and it may have other devices. Android
 * sends five at a time to one host, so this leaves a place for a message.
 */
const READINGS_AT_ONCE = 4;

/** What it says to the eleventh, before it has done anything. */
const TOO_MANY_AT_ONCE = 423;
const PAUSE_MS = 250;
/** More than the server gives the ten others. */
const PATIENCE_MS = 20_000;

const refusalListeners = new Set<() => void>();

/** The backend has said no, which it does to everything once this sign-in has ended. */
export const onRefusal = (listener: () => void): void => void refusalListeners.add(listener);

let renewEnded = async () => {};

/** The server says so; a device whose clock was set back would not notice. */
export const onEndedToken = (renew: () => Promise<void>): void => {
  renewEnded = renew;
};

/** Every request to the backend. Whatever an account has left running, none leaves without one. */
export const backendFetch: typeof fetch = async (input, init) => {
  const address = String(input);
  // Coming late, the answer would end the next sign-in with this one.
  if (address.endsWith('/auth/v1/user'))
    return fetchInTime(input, { ...init, signal: untilSignOut() });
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
 * Whoever connects Google or a phone number gets a new sign-in on this device, and the server ends the
 * one before, also for what is on its way. Null when there is no newer token than the one that was sent.
 */
async function withNewToken(init?: RequestInit): Promise<RequestInit | null> {
  const stored = JSON.parse((await clientStorage.getItem(SESSION_KEY)) ?? '{}');
  const isGood = stored.expires_at * 1000 > Date.now();
  const headers = new Headers(init?.headers);
  const token = `Bearer ${stored.access_token}`;
  // The client sends its own key when it has no token of the person.
  const others = [token, `Bearer ${headers.get('apikey')}`];
  if (!isGood || others.includes(headers.get('authorization') ?? '')) return null;
  headers.set('authorization', token);
  return { ...init, headers };
}

const isChange = (init?: RequestInit) => !['GET', 'HEAD'].includes(init?.method ?? 'GET');

const waiting: (() => void)[] = [];
let readings = 0;

/** Readings wait for one another, so that nothing else has to wait for them. */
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
    // The app may have been left.
    const letTimersRest = keepTimersRunning();
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    letTimersRest();
  }
}

/** Nothing has been done. The API's clock can be behind that of the sign-in service, too. */
const isTooEarly = async (response: Response): Promise<boolean> =>
  response.status === TOO_MANY_AT_ONCE || (await isRefusedAs(/issued at future/, response));

const isRefusedAs = async (reason: RegExp, response: Response): Promise<boolean> =>
  response.status === 401 && reason.test(await response.text());

/** With these and a code of its own, such as "refresh_token_not_found", the service ends a session. */
const SESSION_REFUSALS = [400, 401, 403];
const SERVICE_CODE = /^[a-z]+(_[a-z]+)+$/;

/**
 * The client would end the session after any refusal, also when too many phones share an address, the
 * plan is used up, the project is paused or a company's filter answers. After a 503 it retries.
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

/** In the words of the database, the storage and the functions. */
const notSignedIn = () =>
  new Response('{"code":"42501","message":"Not signed in","error":"Not signed in"}', {
    status: 401,
    headers: { 'content-type': 'application/json' },
  });

/** Responses of the storage and the functions don't set the clock, as they can come from a cache. */
const askOtherService: typeof fetch = (input, init) => {
  const request = { ...init, signal: init?.signal ?? untilSignOut() };
  // A file that is downloaded may take long, and is no text.
  return isChange(init) ? fetchInTime(input, request, READING_LIMIT_MS) : fetch(input, request);
};

const askDatabase: typeof fetch = async (input, init) => {
  const response = await fetchInTime(input, init, READING_LIMIT_MS);
  const { ok, headers } = response;
  const time = Date.parse(headers.get('date') ?? '');
  // Others can be the page of a hotel or a filter, and a wrong time would delete messages.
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

/** Each runtime has its own words for an answer that breaks off. */
const lostLine = (cause: unknown) => {
  throw new TypeError('Network request failed', { cause });
};

/**
 * By the server's clock, a new session would be over at once for a device that is an hour ahead, and
 * long after its end for one that is behind. Untold when that is, the client counts from now.
 */
function countingFromNow(response: Response): Response {
  const read = response.json.bind(response);
  response.json = async () => ({ ...(await read()), expires_at: undefined });
  return response;
}
