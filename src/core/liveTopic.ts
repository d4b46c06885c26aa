import type { RealtimeChannel, RealtimePresenceState } from '@supabase/supabase-js';
import { Announcements } from './announcements';
import { atMost } from './atMost';
import { onSignedOut, onSignOut } from './auth/signOutSteps';
import { renewSession, supabase } from './backend';

interface Listeners {
  /** Adds event listeners to a channel. Called for each new channel, before it joins. */
  listen?(channel: RealtimeChannel): void;
  /** Called with the presence of all devices that show themselves, each time that it changes. */
  onPresence?(present: RealtimePresenceState): void;
  /** Called after every join and reconnect. Events sent while offline are not repeated. */
  onJoin?(): void;
  /** Called when an event was sent but has not arrived. If missing, `onJoin` is called instead. */
  onMissed?(): void;
  /**
   * Called each time the connection is lost, and when the backend refuses to let this device join.
   */
  onLost?(reason: string): void;
}

/**
 * Retry after a refusal, because the right to join can come later. For example, somebody shows
 * their online status again, or adds this person to a group.
 */
const RETRY_REFUSED_MS = 60_000;
const RETRY_TOKEN_MS = 5000;
/**
 * Doubled after each attempt, because the server also closes topics when there is too much traffic.
 */
const FIRST_REJOIN_MS = 1000;
/**
 * How long to wait until the service reports that it receives events from the database. Events that
 * are announced before that are lost.
 */
const READY_LIMIT_MS = 2000;
const HEARTBEAT_ANSWER_MS = 5000;
/** The server closes a topic if a device changes its presence there more often than this. */
const MOST_SHOWN = 5;
const SHOWN_WITHIN_MS = 31_000;
/**
 * The service closes topics with presence while there are too many presence messages in the whole
 * project.
 */
const TOO_MANY_PRESENT = 'Too many presence messages per second';
const CROWDED_MS = 600_000;

/** Topics that are being left, by name. Joining one too early would return its old channel. */
const leaving = new Map<string, Promise<unknown>>();
const topics = new Set<LiveTopic>();
/** Names of topics that are used without presence for a while. */
const crowded = new Set<string>();

/**
 * A topic for which the backend checks who may listen and send. It is joined again after every lost
 * connection, until it is left. Each topic has one owner at a time.
 */
export class LiveTopic {
  readonly #name: string;
  readonly #listeners: Listeners;
  readonly #presenceKey: string;
  #channel: RealtimeChannel | null = null;
  #isJoined = false;
  /** Timer that runs from joining until the service is ready. */
  #starting: ReturnType<typeof setTimeout> | undefined;
  #announcements: Announcements | null = null;
  /** The topic is joined without presence, or not joined because it is only used for presence. */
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

  /** Sends an event to the topic. The event is lost while the topic is not joined. */
  broadcast(event: string, payload: object): void {
    if (this.#isJoined) void this.#channel?.send({ type: 'broadcast', event, payload });
  }

  /** Sets what others see of this device while it is on the topic. Null hides the device. */
  show(presence: object | null): void {
    this.#shown = presence;
    if (this.#isJoined) this.#tellShown();
  }

  /** Retries now if a retry is planned. Call this when the backend may no longer refuse. */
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

  /** Joins again with presence, after the pause. */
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
    // Without the person's token, the join would be refused, which delays the whole connection.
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
        // Without presence, the backend checks only the right to receive broadcasts.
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
    // Listen only if presence is wanted, because a listener turns it on, whatever the configuration
    // says.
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
        // The server has closed the topic, and the client doesn't join again by itself.
        if (Date.now() - this.#askedAt > RETRY_REFUSED_MS) this.#rejoinMs = FIRST_REJOIN_MS;
        this.#retry = setTimeout(() => this.tryAgain(), this.#rejoinMs);
        this.#rejoinMs = Math.min(2 * this.#rejoinMs, RETRY_REFUSED_MS);
      } else if (reason.includes('Unauthorized')) {
        // Drop the channel, because the client would retry every few seconds, forever.
        this.#drop();
        this.#retry = setTimeout(() => this.tryAgain(), RETRY_REFUSED_MS);
      }
    });
  }

  /**
   * Stops using presence on this topic for a while. The service closes the topic next, so it is
   * joined again.
   */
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
 * Reconnects if the server doesn't answer within seconds. When its network changes, a device can
 * keep a dead connection, and the client needs 25 to 50 seconds to notice.
 */
export function checkConnection(): void {
  const { realtime } = supabase;
  if (!realtime.pendingHeartbeatRef) void realtime.sendHeartbeat();
  const heartbeat = realtime.pendingHeartbeatRef;
  setTimeout(() => {
    // A second heartbeat makes the client close the connection and reconnect.
    if (heartbeat && realtime.pendingHeartbeatRef === heartbeat) void realtime.sendHeartbeat();
  }, HEARTBEAT_ANSWER_MS);
}

/**
 * Renews the person's token if it has expired. Returns false if that is not possible, for example
 * offline.
 */
async function renewIfMissing(): Promise<boolean> {
  const hasSession = async () => (await supabase.auth.getSession()).data.session !== null;
  return (await hasSession()) || renewSession().then(hasSession);
}

supabase.auth.onAuthStateChange((event) => {
  if (event === 'TOKEN_REFRESHED') for (const topic of topics) topic.tryAgain();
});

// Otherwise, the backend client would keep the topics open under the next account.
function leaveAll(): void {
  for (const topic of topics) topic.leave();
}
onSignOut(leaveAll);
// Screens still run during the steps of `onSignOut`, and may join other topics.
onSignedOut(leaveAll);
