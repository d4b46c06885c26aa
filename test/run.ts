import type { OWN } from './bundle.ts';
import { type Network, offline, withoutSockets } from './network.ts';

type Work = (...values: unknown[]) => void;

/** The parts of a phone that are kept after a run of the app. */
interface Phone {
  readonly folder: string;
  readonly values: Map<string, string>;
  readonly secrets: Map<string, string>;
  network: Network;
  clockAheadMs: number;
}

/** One run of the app on a device, from its start until it ends, which can happen at any step. */
export class Run {
  readonly folder: string;
  readonly values: Map<string, string>;
  readonly secrets: Map<string, string>;
  readonly foreground = { isOn: true, listeners: new Set<(isOn: boolean) => void>() };
  /** How many more times the app can access the device before it dies. */
  stepsLeft = Number.POSITIVE_INFINITY;

  readonly #device: Phone;
  readonly #end = new AbortController();
  readonly #timers = new Map<NodeJS.Timeout, { ms: number; due: number; fire: () => void }>();
  readonly #sockets = new Set<WebSocket>();

  constructor(device: Phone) {
    this.#device = device;
    this.folder = device.folder;
    this.values = device.values;
    this.secrets = device.secrets;
  }

  get over(): AbortSignal {
    return this.#end.signal;
  }

  get hasSocket(): boolean {
    return this.#sockets.size > 0;
  }

  async step<T>(work: () => T | Promise<T>): Promise<T> {
    if (this.stepsLeft-- <= 0) this.end();
    try {
      return await (this.over.aborted ? never() : work());
    } finally {
      // A dead app gets neither a result nor an error, so none of its code continues.
      if (this.over.aborted) await never();
    }
  }

  end() {
    this.#end.abort();
    for (const timer of this.#timers.keys()) clearTimeout(timer);
    this.#timers.clear();
    this.closeSockets();
  }

  closeSockets() {
    for (const socket of this.#sockets) socket.close();
    this.#sockets.clear();
  }

  /** Fires timers early, so that a test does not wait for the app's retries. */
  fireTimersDueWithin(ms: number) {
    for (const { due, fire } of [...this.#timers.values()]) if (due <= Date.now() + ms) fire();
  }

  /** Fires only timers of these lengths, because others would cancel pending requests. */
  fireTimersOf(shortest: number, longest = shortest) {
    for (const { ms, fire } of [...this.#timers.values()])
      if (ms >= shortest && ms <= longest) fire();
  }

  /** The values that the bundled app uses instead of the globals with the same names. */
  globals(): Record<(typeof OWN)[number], unknown> {
    const run = this;
    const device = this.#device;
    const timers = this.#timers;
    const sockets = this.#sockets;
    const now = () => Date.now() + device.clockAheadMs;

    const clear = (timer: NodeJS.Timeout) => {
      timers.delete(timer);
      clearTimeout(timer);
    };
    const plan =
      (start: (work: Work, ms: number) => NodeJS.Timeout, isOnce: boolean) =>
      (work: Work, ms = 0, ...values: unknown[]) => {
        const fire = () => {
          if (isOnce) clear(timer);
          work(...values);
        };
        const timer = start(fire, ms);
        if (run.over.aborted) clearTimeout(timer);
        else timers.set(timer, { ms, due: Date.now() + ms, fire });
        return timer;
      };

    return {
      thisDevice: run,
      // A dead app logs nothing, not even errors of the sockets that were closed when it died.
      console: {
        ...console,
        warn: (...words: unknown[]) => run.over.aborted || console.warn(...words),
        error: (...words: unknown[]) => run.over.aborted || console.error(...words),
      },
      setTimeout: plan(setTimeout, true),
      setInterval: plan(setInterval, false),
      clearTimeout: clear,
      clearInterval: clear,
      fetch: (...request: Parameters<typeof fetch>) =>
        run.step(() =>
          unlessAborted(
            request[1]?.signal,
            device.network(() => run.step(() => fetch(...request))),
          ),
        ),
      Date: class extends Date {
        static override now = now;
        constructor(...at: [number]) {
          super(...(at.length > 0 ? at : ([now()] as [number])));
        }
      },
      WebSocket: class extends WebSocket {
        constructor(address: string, protocols?: string[]) {
          super(NO_SOCKETS.has(device.network) ? 'ws://127.0.0.1:9' : address, protocols);
          sockets.add(this);
          this.addEventListener('close', () => sockets.delete(this));
        }
        override dispatchEvent(event: Event) {
          return run.over.aborted || super.dispatchEvent(event);
        }
        // When cut while opening, Node's socket stays at "closing", and the client waits 1.5 s.
        override get readyState(): WebSocket['readyState'] {
          return sockets.has(this) ? super.readyState : WebSocket.CLOSED;
        }
      },
    };
  }
}

export const NO_SOCKETS = new Set([offline, withoutSockets]);

/** Rejects when the request is aborted, like a real one, even while its response is held back. */
const unlessAborted = <T>(signal: AbortSignal | null | undefined, work: Promise<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    work.then(resolve, reject);
    signal?.addEventListener('abort', () => reject(signal.reason));
  });

/** Returns a new promise each time, because a shared one would keep all its callbacks in memory. */
const never = () => new Promise<never>(() => {});
