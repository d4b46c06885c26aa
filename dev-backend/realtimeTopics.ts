import { randomUUID } from 'node:crypto';
import { type EncodedFrame, encodeFrame, type Fields, type FrameVersion } from './frames.ts';
import { Refusal } from './http.ts';

/** What a client may receive and send on a topic. */
export interface Rights {
  receives: Extension[];
  sends: Extension[];
}
export type Extension = 'broadcast' | 'presence';

/** A topic that one client has joined. */
export interface Channel {
  topic: string;
  client: { version: FrameVersion; post(frame: EncodedFrame): void };
  rights: Rights;
  hearsItself: boolean;
  followsPresence: boolean;
  presenceKey: string;
  /** What the others see of this client while it is tracked. */
  presence?: Fields;
}

/** Knows which clients have joined each topic, and sends them broadcasts and presence. */
export class Topics {
  #channels = new Map<string, Set<Channel>>();

  join(channel: Channel) {
    const channels = this.#channels.get(channel.topic) ?? new Set();
    this.#channels.set(channel.topic, channels.add(channel));
    if (seesPresence(channel)) send([channel], 'presence_state', this.#presencesOn(channel.topic));
  }

  leave(channel: Channel) {
    const channels = this.#channels.get(channel.topic);
    channels?.delete(channel);
    if (channels?.size === 0) this.#channels.delete(channel.topic);
    this.untrack(channel);
  }

  /** Sends to all clients on the topic, but to the sender only if it asked for that. */
  broadcast(topic: string, event: unknown, payload: unknown, sender?: Channel) {
    // Without a name, the event would cause an error in the receiving clients.
    if (typeof event !== 'string')
      throw new Refusal(400, 'no_event', 'A broadcast needs the name of its event.');
    const receivers = this.#on(topic).filter(
      (channel) => channel !== sender || channel.hearsItself,
    );
    send(receivers, 'broadcast', { type: 'broadcast', event, payload });
  }

  /** How many clients get presence messages on the topic. */
  countWatching(topic: string) {
    return this.#on(topic).filter(seesPresence).length;
  }

  track(channel: Channel, shown: Fields) {
    const before = channel.presence;
    channel.presence = { ...shown, phx_ref: randomUUID() };
    this.#tellPresence(channel, channel.presence, before);
  }

  untrack(channel: Channel) {
    const before = channel.presence;
    channel.presence = undefined;
    if (before) this.#tellPresence(channel, undefined, before);
  }

  #tellPresence({ topic, presenceKey }: Channel, joined?: Fields, left?: Fields) {
    const only = (meta?: Fields) => (meta ? { [presenceKey]: { metas: [meta] } } : {});
    const diff = { joins: only(joined), leaves: only(left) };
    send(this.#on(topic).filter(seesPresence), 'presence_diff', diff);
  }

  #presencesOn(topic: string) {
    const tracked = this.#on(topic).filter(({ presence }) => presence);
    const byKey = Map.groupBy(tracked, ({ presenceKey }) => presenceKey);
    return Object.fromEntries(
      [...byKey].map(([key, channels]) => [key, { metas: channels.map((one) => one.presence) }]),
    );
  }

  #on(topic: string) {
    return [...(this.#channels.get(topic) ?? [])];
  }
}

const seesPresence = ({ followsPresence, rights }: Channel) =>
  followsPresence && rights.receives.includes('presence');

/** Sends the same frame to all channels, and encodes it only once per protocol version. */
function send(channels: Channel[], event: string, payload: Fields) {
  const frames = new Map<FrameVersion, EncodedFrame>();
  for (const { client, topic: name } of channels) {
    const topic = `realtime:${name}`;
    const frame =
      frames.get(client.version) ??
      encodeFrame(client.version, { joinRef: null, ref: null, topic, event, payload });
    frames.set(client.version, frame);
    client.post(frame);
  }
}
