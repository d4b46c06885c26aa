import { steadyNow } from '@/platform/system/steadyClock';
import { callProcedure } from './backend';

/** A call rings for 45 seconds. */
const ASK_MS = 30_000;
/** What is being written while one question is answered is found by the next. */
const OVERLAP_MS = 10_000;
const MOST_REMEMBERED = 1000;

const following = new Set<Announcements>();
let asking: ReturnType<typeof setInterval> | undefined;

/**
 * What the backend announces on a topic, from joining it until it is lost. Not all of that arrives:
 * the service drops announcements without a word when there are too many in the whole project, and
 * when it has lost its database for a moment. The backend is therefore asked which there were.
 */
export class Announcements {
  readonly topic: string;
  readonly #onMissed: () => void;
  /** By their ids. */
  #heard = new Set<string>();
  /** Whatever was announced before is known. */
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
    // The next question looks back further.
  }
}
