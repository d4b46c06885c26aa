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
// With a slash at the end, because some people copy the address like that.
process.env.EXPO_PUBLIC_SUPABASE_URL = `${backend.address}/`;
process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY = PUBLIC_KEY;
process.env.EXPO_PUBLIC_GOOGLE_API_URL = '/google';
const runApp: (globals: ReturnType<Run['globals']>, exports: object) => App = createRequire(
  import.meta.url,
)(bundledApp);

const RECONNECT_MS = 5000;
/** The timeouts after which the app gives up a request and an upload. */
const ANSWER_LIMITS_MS = [20_000, 60_000];
const CONNECTION_LOST =
  /fetch failed|network request failed|socket closed|transport failure|failed to send a request|: (undefined)?$/i;
/** Errors of work that is still running when somebody signs out. */
export const ACCOUNT_GONE =
  /not opened|database is closed|not signed in|permission denied|Unauthorized|could not join|channel error|Network request failed/i;

/** Logged when a busy test reads an answer only after its timeout. The app then retries. */
export const NO_ANSWER = /(no answer|heartbeat timeout)'?$/;

/** Runs a step after the test. Benchmarks use devices, too, and run it when the process ends. */
const whenDone = (step: () => void) =>
  process.env.VITEST ? onTestFinished(step) : process.once('exit', step);

/** A phone. It keeps its data when the app ends, which can happen at any step. */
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

  /** Ends the app if it is running, and starts it with the data that the phone has kept. */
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
   * Runs `work` with an app that dies after `step` accesses to the device. Returns false if the
   * work was finished before that. Call it in a loop until then to test a death at each step.
   */
  async diesAt(step: number, work: () => Promise<unknown>): Promise<boolean> {
    const run = this.#run;
    run.stepsLeft = step;
    const death = new Promise((resolve) => run.over.addEventListener('abort', resolve));
    await Promise.race([work(), death]);
    run.stepsLeft = Number.POSITIVE_INFINITY;
    return run.over.aborted;
  }

  /** The person switches to another app, or returns to this one. */
  setInForeground(isOn: boolean) {
    const { foreground } = this.#run;
    foreground.isOn = isOn;
    for (const tell of foreground.listeners) tell(isOn);
  }

  /** Fires the app's running timers of this length immediately. */
  waits(ms: number, orUpTo = ms) {
    this.#run.fireTimersOf(ms, orUpTo);
  }

  /** Fires all timers immediately, including those that the first ones start. */
  async waitsForAll() {
    for (let round = 0; round < 5; round++) {
      this.#run.fireTimersDueWithin(Number.POSITIVE_INFINITY);
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  }

  /**
   * Runs `work` while one response of the server never arrives: the first one if `index` is 0.
   * Returns whether the work made that many requests. Call it in a loop until then to lose each
   * response once.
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
    if (network !== online) allowWarnings(CONNECTION_LOST);
    if (NO_SOCKETS.has(network)) this.#run.closeSockets();
    if (network === online) setTimeout(() => this.#run.fireTimersDueWithin(RECONNECT_MS), 20);
  }
}
