import type { RealtimeChannel, RealtimePresenceState } from '@supabase/supabase-js';
import { Announcements } from './announcements';
import { atMost } from './atMost';
import { onSignedOut, onSignOut } from './auth/signOutSteps';
import { renewSession, supabase } from './backend';

interface Listeners {
  /** Adds what listens to events. Called for each new channel, before it joins. */
  listen?(channel: RealtimeChannel): void;
  /** With all who show themselves, each time that changes. */
  onPresence?(present: RealtimePresenceState): void;
  /** Each time the line is there again: nothing that was sent meanwhile is repeated. */
  onJoin?(): void;
  /** Something that was sent has not arrived. When left out, `onJoin` is called. */
  onMissed?(): void;
  /** Each time the line is lost, and when the backend refuses. */
  onLost?(reason: string): void;
}

/** A right can be given later: somebody shows themselves again, or joins the group. */
const RETRY_REFUSED_MS = 60_000;
const RETRY_TOKEN_MS = 5000;
/** Doubled each time: the server also closes topics because too much is going on. */
const FIRST_REJOIN_MS = 1000;
/** The service says when it hears the database. What is announced before that is lost. */
const READY_LIMIT_MS = 2000;
const HEARTBEAT_ANSWER_MS = 5000;
/** Otherwise the server closes the topic. */
const MOST_SHOWN = 5;
const SHOWN_WITHIN_MS = 31_000;
/** The service closes whatever tells who is present, while too many of the whole project are told. */
const TOO_MANY_PRESENT = 'Too many presence messages per second';
const CROWDED_MS = 600_000;

/** By name. While a topic is being left, the client would hand out its old channel again. */
const leaving = new Map<string, Promise<unknown>>();
const topics = new Set<LiveTopic>();
/** By name: these go without presence for a while. */
const crowded = new Set<string>();

/**
 * A topic for which the backend checks who may listen and speak. It is joined until it is left,
 * whatever becomes of the line, and has one owner at a time.
 */
export class LiveTopic {
  readonly #name: string;
  readonly #listeners: Listeners;
  readonly #presenceKey: string;
  #channel: RealtimeChannel | null = null;
  #isJoined = false;
  /** From joining until the service is ready. */
  #starting: ReturnType<typeof setTimeout> | undefined;
  #announcements: Announcements | null = null;
  /** Is joined without it, or waits because it carries nothing else. */
  #lacksPresence = false;
  #shown: object | null = null;
  #tellShown = () => {};
  #isLeft = false;
  #rejoinMs = FIRST_REJOIN_MS;
  #askedAt = 0;
  #retry: ReturnType<typeof setTimeout> | undefined;

  /** @param presenceKey names this device among those that are present */
  constructor(name: string, listeners: Listeners, presenceKey = '') {
    this.#name = name;
    this.#listeners = listeners;
    this.#presenceKey = presenceKey;
    topics.add(this);
    void this.#join();
  }

  /** Lost when the line is not there. */
  broadcast(event: string, payload: object): void {
    if (this.#isJoined) void this.#channel?.send({ type: 'broadcast', event, payload });
  }

  /** What the others see of this device while it is here. Null hides it. */
  show(presence: object | null): void {
    this.#shown = presence;
    if (this.#isJoined) this.#tellShown();
  }

  /** When there is reason to hope that the backend no longer refuses. */
  tryAgain(): void {
    if (!this.#retry) return;
    clearTimeout(this.#retry);
    this.#retry = undefined;
    void this.#join();
  }

  leave(): void {
    this.#isLeft = true;
    topics.delete(this);
    clearTimeout(this.#retry);
    this.#drop();
  }

  /** When it is no longer crowded. */
  #showPresenceAgain(): void {
    if (!this.#lacksPresence) return;
    clearTimeout(this.#retry);
    this.#retry = undefined;
    this.#drop();
    void this.#join();
  }

  async #join(): Promise<void> {
    this.#lacksPresence = false;
    await leaving.get(this.#name);
    // Without the token of the person the join would be refused, which holds up the line.
    const hasToken = await renewIfMissing();
    await supabase.realtime.setAuth();
    if (this.#isLeft) return;
    if (!hasToken) {
      this.#retry = setTimeout(() => this.tryAgain(), RETRY_TOKEN_MS);
      return;
    }

    const { listen, onPresence } = this.#listeners;
    this.#lacksPresence = crowded.has(this.#name);
    if (this.#lacksPresence && !listen) return;

    const channel = supabase.channel(this.#name, {
      config: {
        private: true,
        broadcast: { self: false, replication_ready: true },
        // Otherwise the backend looks only at the right to hear broadcasts.
        presence: {
          key: this.#presenceKey,
          enabled: this.#presenceKey !== '' && !this.#lacksPresence,
        },
      },
    });
    this.#channel = channel;
    this.#askedAt = Date.now();
    listen?.(channel);
    if (this.#lacksPresence) onPresence?.({});
    // Whoever listens is told, whatever the configuration says.
    else if (onPresence)
      channel.on('presence', { event: 'sync' }, () => onPresence(channel.presenceState()));
    channel.on('broadcast', { event: '*' }, ({ payload }) => this.#announcements?.hear(payload));
    channel.on('system', {}, ({ status, message }) => {
      if (message === TOO_MANY_PRESENT) this.#goWithoutPresence();
      else if (status !== 'error') this.#start();
    });
    this.#tellShown = atMost(MOST_SHOWN, SHOWN_WITHIN_MS, () => {
      if (this.#channel !== channel || !this.#isJoined || this.#lacksPresence) return;
      void (this.#shown ? channel.track(this.#shown) : channel.untrack());
    });
    channel.subscribe((status, error) => {
      if (this.#channel !== channel) return;
      this.#stop();
      this.#isJoined = status === 'SUBSCRIBED';
      if (this.#isJoined) {
        if (this.#shown) this.#tellShown();
        this.#starting = setTimeout(() => this.#start(), READY_LIMIT_MS);
        return;
      }

      const reason = error?.message ?? (status === 'TIMED_OUT' ? 'no answer' : '');
      this.#listeners.onLost?.(reason);
      if (status === 'CLOSED') {
        // By the server, after which the client does not come back by itself.
        if (Date.now() - this.#askedAt > RETRY_REFUSED_MS) this.#rejoinMs = FIRST_REJOIN_MS;
        this.#retry = setTimeout(() => this.tryAgain(), this.#rejoinMs);
        this.#rejoinMs = Math.min(2 * this.#rejoinMs, RETRY_REFUSED_MS);
      } else if (reason.includes('Unauthorized')) {
        // The client would ask again every few seconds, for ever.
        this.#drop();
        this.#retry = setTimeout(() => this.tryAgain(), RETRY_REFUSED_MS);
      }
    });
  }

  /** The service closes the topic next. */
  #goWithoutPresence(): void {
    if (crowded.has(this.#name)) return;
    crowded.add(this.#name);
    setTimeout(() => {
      crowded.delete(this.#name);
      for (const topic of topics) if (topic.#name === this.#name) topic.#showPresenceAgain();
    }, CROWDED_MS);
  }

  #start(): void {
    if (!this.#starting) return;
    this.#stop();
    const listeners = this.#listeners;
    this.#announcements = new Announcements(this.#name, () =>
      listeners.onMissed ? listeners.onMissed() : listeners.onJoin?.(),
    );
    listeners.onJoin?.();
  }

  #stop(): void {
    clearTimeout(this.#starting);
    this.#starting = undefined;
    this.#announcements?.end();
    this.#announcements = null;
  }

  #drop(): void {
    const channel = this.#channel;
    this.#channel = null;
    this.#isJoined = false;
    this.#stop();
    if (!channel) return;
    const gone = supabase.removeChannel(channel).finally(() => leaving.delete(this.#name));
    leaving.set(this.#name, gone);
  }
}

/**
 * Reconnects if the server doesn't answer within seconds. When its network changes, a device can keep
 * a dead connection, and the client needs 25 to 50 seconds to notice.
 */
export function checkConnection(): void {
  const { realtime } = supabase;
  if (!realtime.pendingHeartbeatRef) void realtime.sendHeartbeat();
  const heartbeat = realtime.pendingHeartbeatRef;
  setTimeout(() => {
    // A second heartbeat makes the client give the connection up.
    if (heartbeat && realtime.pendingHeartbeatRef === heartbeat) void realtime.sendHeartbeat();
  }, HEARTBEAT_ANSWER_MS);
}

/** False when the token has run out while the line was away, and still is. */
async function renewIfMissing(): Promise<boolean> {
  const hasSession = async () => (await supabase.auth.getSession()).data.session !== null;
  return (await hasSession()) || renewSession().then(hasSession);
}

supabase.auth.onAuthStateChange((event) => {
  if (event === 'TOKEN_REFRESHED') for (const topic of topics) topic.tryAgain();
});

// The backend client would keep them open under the next account.
function leaveAll(): void {
  for (const topic of topics) topic.leave();
}
onSignOut(leaveAll);
// Screens live on during the goodbyes, and may join others.
onSignedOut(leaveAll);
