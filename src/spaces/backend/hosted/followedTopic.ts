import type { RealtimeChannel, RealtimePresenceState } from '@supabase/supabase-js';
import { LiveTopic } from '@/core/liveTopic';
import { within } from '@/core/within';

/**
 * How long to wait for a join. Then the data is loaded anyway, because some networks block
 * WebSockets.
 */
const JOIN_LIMIT_MS = 2000;

interface Listeners {
  listen(channel: RealtimeChannel): void;
  onPresence?(present: RealtimePresenceState): void;
  /** Events may have been missed, and nobody is about to load the data again. */
  onMissed(): void;
  onLeave?(): void;
}

/**
 * A topic that reports changes of loaded data. The data is loaded after joining, so that no change
 * is missed in between.
 */
export class FollowedTopic {
  readonly #topic: LiveTopic;
  readonly #waiting = new Set<() => void>();
  readonly #onLeave?: () => void;
  #isJoined = false;

  constructor(
    name: string,
    { listen, onPresence, onMissed, onLeave }: Listeners,
    presenceKey?: string,
  ) {
    this.#onLeave = onLeave;
    const listeners = {
      listen,
      onPresence,
      onMissed,
      onJoin: () => {
        this.#isJoined = true;
        if (this.#waiting.size === 0) onMissed();
        for (const goOn of this.#waiting) goOn();
      },
      onLost: () => {
        this.#isJoined = false;
      },
    };
    this.#topic = new LiveTopic(name, listeners, presenceKey);
  }

  get isJoined(): boolean {
    return this.#isJoined;
  }

  /** The event is lost while the device is offline. */
  broadcast(event: string, payload: object): void {
    this.#topic.broadcast(event, payload);
  }

  /** Sets the presence that others see of this device while it is on the topic. Null hides it. */
  show(presence: object | null): void {
    this.#topic.show(presence);
  }

  /**
   * Waits for the join, but not longer than `JOIN_LIMIT_MS`. Call it right before loading the data
   * whose changes the topic reports.
   */
  async joined(): Promise<void> {
    if (this.#isJoined) return;
    let goOn = () => {};
    const joining = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    this.#waiting.add(goOn);
    await within(JOIN_LIMIT_MS, joining);
    this.#waiting.delete(goOn);
  }

  leave(): void {
    this.#isJoined = false;
    this.#topic.leave();
    this.#onLeave?.();
  }
}

/**
 * Joined topics up to a limit, because a connection can join only 100, including those of chats. A
 * new topic replaces the least recently used one.
 */
export class RecentTopics<Topic extends { leave(): void }> {
  readonly byId = new Map<string, Topic>();
  readonly #most: number;
  readonly #join: (id: string) => Topic;

  constructor(most: number, join: (id: string) => Topic) {
    this.#most = most;
    this.#join = join;
  }

  get hasRoom(): boolean {
    return this.byId.size < this.#most;
  }

  use(id: string): Topic {
    const [oldest] = this.byId.keys();
    if (oldest && !this.byId.has(id) && !this.hasRoom) this.leave(oldest);
    const topic = this.byId.get(id) ?? this.#join(id);
    this.byId.delete(id);
    this.byId.set(id, topic);
    return topic;
  }

  leave(id: string): void {
    this.byId.get(id)?.leave();
    this.byId.delete(id);
  }
}
