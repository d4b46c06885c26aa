import type { RealtimeChannel } from '@supabase/supabase-js';
import { supabase } from './backend';

type Handler = (payload: Record<string, unknown>) => void;

interface OpenTopic {
  userId: string;
  /** Missing while it is being opened. */
  channel?: RealtimeChannel;
}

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
];

/** A topic for which the backend checks who may listen and speak. The caller subscribes. */
export const privateChannel = (topic: string): RealtimeChannel =>
  supabase.channel(topic, { config: { private: true, broadcast: { self: false } } });

/** What the backend tells a person at once, on all their devices. */
export class UserChannel {
  #open: OpenTopic | null = null;
  /** By event. They outlive `stop`. */
  readonly #handlers = new Map<string, Set<Handler>>();
  readonly #joinListeners = new Set<() => void>();

  async start(userId: string): Promise<void> {
    if (this.#open?.userId === userId && this.#open.channel) return;
    this.stop();
    const open: OpenTopic = { userId };
    this.#open = open;
    // Without the token of the person the first join would be refused.
    await supabase.realtime.setAuth();
    if (this.#open !== open) return;

    const channel = privateChannel(`user:${userId}`);
    for (const event of EVENTS)
      channel.on('broadcast', { event }, ({ payload }) => {
        for (const handle of [...(this.#handlers.get(event) ?? [])]) handle(payload);
      });
    open.channel = channel.subscribe((status, error) => {
      if (this.#open !== open) return;
      if (status === 'SUBSCRIBED') for (const tell of this.#joinListeners) tell();
      if (status === 'CHANNEL_ERROR') {
        console.warn('[Realtime] user channel error', error?.message ?? '');
        // Refused to a sign-in that another device has ended: the client finds out by asking.
        if (error?.message.includes('Unauthorized')) void supabase.auth.getUser();
      }
      if (status === 'CLOSED') {
        // By the server, after which the client does not come back by itself.
        this.#open = null;
        void this.start(userId);
      }
    });
  }

  stop(): void {
    const channel = this.#open?.channel;
    this.#open = null;
    if (channel) void supabase.removeChannel(channel);
  }

  /** Gives the function that removes the handler. */
  on(event: string, handler: Handler): () => void {
    const handlers = this.#handlers.get(event) ?? new Set();
    this.#handlers.set(event, handlers.add(handler));
    return () => handlers.delete(handler);
  }

  /** Each time the line is there again: nothing that was sent meanwhile is repeated. */
  onJoin(listener: () => void): () => void {
    this.#joinListeners.add(listener);
    return () => this.#joinListeners.delete(listener);
  }
}

export const userChannel = new UserChannel();
