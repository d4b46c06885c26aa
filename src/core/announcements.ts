import { steadyNow } from '@/platform/system/steadyClock';
import { callProcedure } from './backend';

/**
 * How often to ask for missed announcements. A call rings for 45 seconds, so it is found in time.
 */
const ASK_MS = 30_000;
/**
 * Each request looks back this much further, because announcements may have been written while the
 * last one was answered.
 */
const OVERLAP_MS = 10_000;
const MOST_REMEMBERED = 1000;

const following = new Set<Announcements>();
let asking: ReturnType<typeof setInterval> | undefined;

/**
 * Finds missed announcements on a topic, from joining it until it is lost. The service silently
 * drops announcements when there are too many in the whole project, and when it has lost its
 * database for a moment. Therefore the app asks the backend which ones there were.
 */
export class Announcements {
  readonly topic: string;
  readonly #onMissed: () => void;
  /** Ids of the announcements that have arrived. */
  #heard = new Set<string>();
  /** All announcements before this time are known. */
  #knownUntil = steadyNow();

  constructor(topic: string, onMissed: () => void) {
    this.topic = topic;
    this.#onMissed = onMissed;
    following.add(this);
    asking ??= setInterval(() => void askForMissed(), ASK_MS);
  }

  hear(payload: unknown): void {
    const { announcement } = Object(payload);
    if (typeof announcement === 'string') this.#heard.add(announcement);
  }

  secondsUntil(now: number): number {
    return (now - this.#knownUntil) / 1000;
  }

  compare(announced: string[], askedAt: number): void {
    const hasMissed = announced.some((id) => !this.#heard.has(id));
    this.#heard = new Set([...this.#heard, ...announced].slice(-MOST_REMEMBERED));
    this.#knownUntil = Math.max(this.#knownUntil, askedAt - OVERLAP_MS);
    if (hasMissed) this.#onMissed();
  }

  end(): void {
    following.delete(this);
    if (following.size > 0) return;
    clearInterval(asking);
    asking = undefined;
  }
}

async function askForMissed(): Promise<void> {
  const asked = [...following];
  const now = steadyNow();
  const seconds = asked.map((one) => [one.topic, one.secondsUntil(now)]);
  try {
    const announced = await callProcedure('get_announcements', {
      p_seconds: Object.fromEntries(seconds),
    });
    for (const one of asked) if (following.has(one)) one.compare(announced[one.topic] ?? [], now);
  } catch {
    // The next request looks back further.
  }
}
