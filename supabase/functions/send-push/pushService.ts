import type { Settings } from '../_shared/backend.ts';

export interface Push {
  to: string;
  data: Record<string, string | undefined>;
  title?: string;
  body?: string;
  channelId?: string;
  /** A phone replaces a notification by the next one with the same tag. */
  tag?: string;
  /** How long the push may wait for an offline phone, in seconds. */
  ttl?: number;
  contentAvailable?: boolean;
}

/** With a ticket, the push service can later report what has become of the push. */
export type Ticket = { token: string; id: string; sent_at?: string };

export interface Outcome {
  tickets: Ticket[];
  /** Tokens of removed apps. Without `sent_at`, the push was sent just now. */
  deadTokens: Omit<Ticket, 'id'>[];
}

interface Result {
  status?: 'ok' | 'error';
  id?: string;
  details?: { error?: string };
}

interface Answer<Data> {
  data?: Data;
  errors?: { code: string; details?: Record<string, string[]> }[];
}

const EXPO = 'https://exp.host';
const BATCH_SIZE = 100;
const PAUSES_MS = [500, 2000, 8000];
const ANSWER_LIMIT_MS = 10_000;
/**
 * Clients write their own tokens, and the service refuses a whole batch because of a malformed one.
 */
const TOKEN = /^Expo(nent)?PushToken\[[\w-]+\]$/;

/**
 * Sends pushes through Expo's service, one batch after another. That stays below its limit of 600
 * pushes a second.
 */
export async function sendPushes(pushes: Push[], settings: Settings): Promise<Outcome> {
  const outcome: Outcome = { tickets: [], deadTokens: [] };
  const wellFormed = pushes.filter(({ to }) => TOKEN.test(to));
  for (let start = 0; start < wellFormed.length; start += BATCH_SIZE)
    await sendBatch(wellFormed.slice(start, start + BATCH_SIZE), outcome, settings);
  return outcome;
}

async function sendBatch(batch: Push[], outcome: Outcome, settings: Settings): Promise<void> {
  // With the default priority, a push waits while the phone sleeps.
  const urgent = batch.map((push) => ({ ...push, priority: 'high' }));
  const { data, errors = [] } = await post<Result[]>('send', urgent, settings);

  // A token of another app makes the whole batch fail. The error lists the tokens by app, so that
  // each app's part can be sent by itself.
  const mixed = errors.find(({ code }) => code === 'PUSH_TOO_MANY_EXPERIENCE_IDS');
  const parts = Object.values(mixed?.details ?? {})
    .map((tokens) => batch.filter(({ to }) => tokens.includes(to)))
    .filter((part) => part.length < batch.length);
  for (const part of parts) await sendBatch(part, outcome, settings);
  if (!data && parts.length === 0)
    console.warn('[Push] a batch was refused:', errors.map(({ code }) => code).join());
  reportErrors(data ?? []);

  batch.forEach(({ to }, place) => {
    const result = data?.[place];
    if (isDead(result)) outcome.deadTokens.push({ token: to });
    else if (result?.id) outcome.tickets.push({ token: to, id: result.id });
  });
}

/** Returns the tickets whose app was removed from the phone. Accepts at most 1000 tickets. */
export async function findDeadTokens(tickets: Ticket[], settings: Settings): Promise<Ticket[]> {
  const ids = tickets.map(({ id }) => id);
  const { data = {} } = await post<Record<string, Result>>('getReceipts', { ids }, settings);
  reportErrors(Object.values(data));
  return tickets.filter(({ id }) => isDead(data[id]));
}

/**
 * Logs each kind of error once, such as a wrong Firebase key. Removed apps are not logged, because
 * that happens all the time.
 */
function reportErrors(results: Result[]): void {
  const failed = results.filter((result) => result.status === 'error' && !isDead(result));
  const kinds = new Set(failed.map(({ details }) => details?.error ?? 'unknown error'));
  if (kinds.size > 0) console.warn('[Push] delivery failed:', [...kinds].join(', '));
}

const isDead = (result?: Result) => result?.details?.error === 'DeviceNotRegistered';

/** Retries while the service is busy or unreachable. */
async function post<Data>(name: string, body: object, settings: Settings): Promise<Answer<Data>> {
  const { PUSH_SERVICE_URL = EXPO, EXPO_ACCESS_TOKEN } = settings;
  const headers = new Headers({ 'content-type': 'application/json' });
  if (EXPO_ACCESS_TOKEN) headers.set('authorization', `Bearer ${EXPO_ACCESS_TOKEN}`);

  for (const pause of [0, ...PAUSES_MS]) {
    if (pause) await new Promise((resolve) => setTimeout(resolve, pause));
    try {
      const response = await fetch(`${PUSH_SERVICE_URL}/--/api/v2/push/${name}`, {
        method: 'POST',
        headers,
        body: JSON.stringify(body),
        signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
      });
      if (response.status !== 429 && response.status < 500) return await response.json();
    } catch {
      // Retry, as for a busy service.
    }
  }
  return { errors: [{ code: 'UNREACHABLE' }] };
}
