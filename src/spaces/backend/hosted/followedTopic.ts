import type { RealtimeChannel, RealtimePresenceState } from '@supabase/supabase-js';
import { LiveTopic } from '@/core/liveTopic';
import { within } from '@/core/within';

/** Where no socket gets through, things are loaded all the same. */
const JOIN_LIMIT_MS = 2000;

interface Listeners {
  listen(channel: RealtimeChannel): void;
  onPresence?(present: RealtimePresenceState): void;
  /** Something has happened that nobody loads. */
  onMissed(): void;
  onLeave?(): void;
}

/** A topic that tells of changes to something that is loaded, with no gap between the two. */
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

  /** Lost when the line is not there. */
  broadcast(event: string, payload: object): void {
    this.#topic.broadcast(event, payload);
  }

  /** What the others see of this device while it is here. Null hides it. */
  show(presence: object | null): void {
    this.#topic.show(presence);
  }

  /** To be awaited right before loading all that the topic tells of. */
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

/** A connection holds 100 topics, those of the chats included. The least recently used one makes room. */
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
