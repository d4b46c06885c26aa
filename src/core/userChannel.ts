import { renewSession } from './backend';
import { LiveTopic } from './liveTopic';

type Handler = (payload: Record<string, unknown>) => void;

const EVENTS = [
  'inbox.message',
  'call.invite',
  'call.status',
  'story.new',
  'story.deleted',
  'story.viewed',
  'inbox.deleted',
  'self.sync',
  'prefs.changed',
  'chats.changed',
  'device.revoked',
] as const;
type UserEvent = (typeof EVENTS)[number];

/** Receives the events that the backend sends to all devices of a person. */
export class UserChannel {
  #open: { userId: string; topic: LiveTopic } | null = null;
  /** Handlers by event. They are kept after `stop`. */
  readonly #handlers = new Map<UserEvent, Set<Handler>>();
  readonly #joinListeners = new Set<() => void>();
  readonly #lossListeners = new Set<() => void>();

  start(userId: string): void {
    if (this.#open?.userId === userId) return;
    this.stop();
    const topic = new LiveTopic(`user:${userId}`, {
      listen: (channel) => {
        for (const event of EVENTS)
          channel.on('broadcast', { event }, ({ payload }) => {
            for (const handle of [...(this.#handlers.get(event) ?? [])]) handle(payload);
          });
      },
      onJoin: () => {
        for (const tell of this.#joinListeners) tell();
      },
      onLost: (reason) => {
        console.warn('[Realtime] user channel error', reason);
        for (const tell of this.#lossListeners) tell();
        if (/Unauthorized|JWT/.test(reason)) void renewSession();
      },
    });
    this.#open = { userId, topic };
  }

  stop(): void {
    this.#open?.topic.leave();
    this.#open = null;
  }

  /** Returns the function that removes the handler. */
  on(event: UserEvent, handler: Handler): () => void {
    const handlers = this.#handlers.get(event) ?? new Set();
    this.#handlers.set(event, handlers.add(handler));
    return () => handlers.delete(handler);
  }

  /**
   * Calls the listener after every join and reconnect, and when events were missed, because no
   * event is repeated.
   */
  onJoin(listener: () => void): () => void {
    this.#joinListeners.add(listener);
    return () => this.#joinListeners.delete(listener);
  }

  /** Calls the listener when the connection is lost, or could not be made. */
  onLost(listener: () => void): () => void {
    this.#lossListeners.add(listener);
    return () => this.#lossListeners.delete(listener);
  }
}

export const userChannel = new UserChannel();
