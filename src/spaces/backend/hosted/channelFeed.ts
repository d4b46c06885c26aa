/*
 * Turns broadcasts on a channel's topic into events for the store. Message ids pass from `#hear`
 * through the `NamedReader` to `#read`, which loads and decodes the messages and reports each as
 * changed or removed. Typing events skip that path and are passed on directly. When broadcasts may
 * have been missed or a read fails, the store is asked to reload the channel instead.
 */
import { callProcedure } from '@/core/backend';
import type { SpaceMessage } from '../../model/message';
import type { SpacesListener } from '../spacesEvents';
import { FollowedTopic } from './followedTopic';
import { NamedReader } from './namedReader';
import type { WireMessage } from './wire';

const MOST_IN_A_HINT = 100;
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

type Decode = (messages: WireMessage[]) => Promise<SpaceMessage[]>;

/**
 * Receives the changes in one channel. Any member can send on its topic, so its events only name
 * messages. Whether these exist and what they contain is loaded from the server.
 */
export class ChannelFeed {
  readonly topic: FollowedTopic;
  readonly #channelId: string;
  readonly #emit: SpacesListener;
  readonly #decode: Decode;
  readonly #changed = new NamedReader((ids) => this.#read(ids));
  #isLeft = false;

  constructor(channelId: string, emit: SpacesListener, decode: Decode) {
    this.#channelId = channelId;
    // Each event goes through this check, so a read that is still running when the feed is left
    // reports nothing afterwards.
    this.#emit = (event) => this.#isLeft || emit(event);
    this.#decode = decode;
    this.topic = new FollowedTopic(`spch:${channelId}`, {
      listen: (channel) =>
        channel
          .on('broadcast', { event: 'ev' }, ({ payload }) => this.#hear(payload?.messageIds))
          .on('broadcast', { event: 'typing' }, ({ payload }) => {
            if (isId(payload?.userId))
              this.#emit({ type: 'typing', channelId, userId: payload.userId });
          }),
      onMissed: () => this.#emit({ type: 'messages.reload', channelId }),
    });
  }

  sendTyping(userId: string): void {
    this.topic.broadcast('typing', { channelId: this.#channelId, userId });
  }

  leave(): void {
    this.#isLeft = true;
    this.#changed.stop();
    this.topic.leave();
  }

  #hear(ids: unknown): void {
    // The list is cut before the ids are checked: of 150 entries, the last 50 are ignored even if
    // some of the first 100 are malformed. A payload that isn't a list is ignored.
    if (Array.isArray(ids)) this.#changed.add(...ids.slice(0, MOST_IN_A_HINT).filter(isId));
  }

  async #read(ids: string[]): Promise<void> {
    const channelId = this.#channelId;
    try {
      const found = await this.#decode(
        await callProcedure('space_get_named_messages', { p_channel: channelId, p_ids: ids }),
      );
      for (const message of found) this.#emit({ type: 'message.upsert', message });
      // An id that was asked for but not returned counts as removed. If ids A and B are named and
      // only A comes back, A is upserted and B is removed.
      for (const messageId of ids)
        if (!found.some(({ id }) => id === messageId))
          this.#emit({ type: 'message.remove', channelId, messageId });
    } catch {
      // The store retries until the device is online again.
      this.#emit({ type: 'messages.reload', channelId });
    }
  }
}

const isId = (value: unknown): value is string => typeof value === 'string' && UUID.test(value);
