import { mkdtempSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { onTestFinished } from 'vitest';
import { PUBLIC_KEY } from '../dev-backend/tokens.ts';
import { askService } from './askService.ts';
import { type Network, online } from './network.ts';
import { NO_SOCKETS, Run } from './run.ts';
import { allowWarnings } from './warnings.ts';

export type App = typeof import('./app.ts');

const [backend, bundledApp] = await Promise.all([askService('backend'), askService('app')]);
// With a slash, as some copy it.
process.env.EXPO_PUBLIC_SUPABASE_URL = `${backend.address}/`;
process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY = PUBLIC_KEY;
process.env.EXPO_PUBLIC_GOOGLE_API_URL = '/google';
const runApp: (globals: ReturnType<Run['globals']>, exports: object) => App = createRequire(
  import.meta.url,
)(bundledApp);

const RECONNECT_MS = 5000;
/** After these, the app gives up a request and an upload. */
const ANSWER_LIMITS_MS = [20_000, 60_000];
const LINE_LOST =
  /fetch failed|network request failed|socket closed|transport failure|failed to send a request|: (undefined)?$/i;
/** What happens to be under way when somebody signs out. */
export const ACCOUNT_GONE =
  /not opened|database is closed|not signed in|permission denied|Unauthorized|could not join|channel error|Network request failed/i;

/** Who keeps the processor busy for long reads an answer when its time is over; the app asks again. */
export const NO_ANSWER = /(no answer|heartbeat timeout)'?$/;

/** The benchmark has phones, too. */
const whenDone = (step: () => void) =>
  process.env.VITEST ? onTestFinished(step) : process.once('exit', step);

/** A phone: what it keeps outlives the app, which can end at any step and start again. */
export class Device {
  readonly folder = mkdtempSync(path.join(tmpdir(), 'halu-device-'));
  readonly values = new Map<string, string>();
  readonly secrets = new Map<string, string>();
  network = online;
  clockAheadMs = 0;
  #run!: Run;
  app!: App;

  constructor() {
    allowWarnings(NO_ANSWER);
    this.start();
    whenDone(() => {
      this.kill();
      rmSync(this.folder, { recursive: true, force: true });
    });
  }

  /** Ends the app, if it still runs, and starts it from what the phone has kept. */
  start() {
    this.#run?.end();
    this.#run = new Run(this);
    this.app = runApp(this.#run.globals(), {});
    this.app.onSignedOut(() => allowWarnings(ACCOUNT_GONE));
  }

  kill() {
    this.#run.end();
  }

  /**
   * Does the work with an app that dies after so many steps; false when the work was done before.
   * A loop over the steps until then tries a death at each of them.
   */
  async diesAt(step: number, work: () => Promise<unknown>): Promise<boolean> {
    const run = this.#run;
    run.stepsLeft = step;
    const death = new Promise((resolve) => run.over.addEventListener('abort', resolve));
    await Promise.race([work(), death]);
    run.stepsLeft = Number.POSITIVE_INFINITY;
    return run.over.aborted;
  }

  /** The person goes to another app, or comes back. */
  setInForeground(isOn: boolean) {
    const { foreground } = this.#run;
    foreground.isOn = isOn;
    for (const tell of foreground.listeners) tell(isOn);
  }

  /** Ends the pauses of this length that the app is making. */
  waits(ms: number, orUpTo = ms) {
    this.#run.fireTimersOf(ms, orUpTo);
  }

  /** Ends every pause, also those that follow from the first ones. */
  async waitsForAll() {
    for (let round = 0; round < 5; round++) {
      this.#run.fireTimersDueWithin(Number.POSITIVE_INFINITY);
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  }

  /**
   * Does the work while one answer of the server never arrives: the first one for 0. Returns whether
   * the work asked for that many. A loop until then loses each answer once.
   */
  async losesAnswer(index: number, work: () => Promise<unknown>): Promise<boolean> {
    let requests = 0;
    let givenUp: Promise<void> | undefined;
    this.setNetwork((send) => {
      if (requests++ !== index) return send();
      givenUp = send()
        .then(() => new Promise((resolve) => setTimeout(resolve, 20)))
        .then(() => {
          for (const ms of ANSWER_LIMITS_MS) this.waits(ms);
        });
      return new Promise(() => {});
    });
    await work();
    this.setNetwork(online);
    await givenUp;
    return givenUp !== undefined;
  }

  get hasSocket(): boolean {
    return this.#run.hasSocket;
  }

  setNetwork(network: Network) {
    this.network = network;
    if (network !== online) allowWarnings(LINE_LOST);
    if (NO_SOCKETS.has(network)) this.#run.closeSockets();
    if (network === online) setTimeout(() => this.#run.fireTimersDueWithin(RECONNECT_MS), 20);
  }
}
