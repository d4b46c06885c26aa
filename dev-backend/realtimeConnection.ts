import { randomUUID } from 'node:crypto';
import { on } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import type { WebSocket } from 'ws';
import type { Claims } from './database.ts';
import {
  decodeFrame,
  type EncodedFrame,
  encodeFrame,
  type Fields,
  type Frame,
  type FrameVersion,
  fieldsOf,
} from './frames.ts';
import type { Channel, Rights, Topics } from './realtimeTopics.ts';
import type { Tokens } from './tokens.ts';

export interface Services {
  topics: Topics;
  tokens: Tokens;
  refusalMs: number;
  rightsOn(claims: Claims, topic: string): Promise<Rights>;
  /** Whether a presence message may go to this many clients. All topics share one rate limit. */
  mayTellPresence(count: number): boolean;
  /** Resolves as soon as broadcasts from SQL are received. */
  connect(): Promise<void>;
  readyMs(topic: string): number;
}

interface Joined extends Channel {
  /** Identifies the messages of this join, because the client drops those of an earlier join. */
  joinRef: string | null;
  expiresAt: number;
  confirms: boolean;
  /** When this client has changed its presence, in milliseconds. */
  shownAt: number[];
}

const PREFIX = 'realtime:';
const MAX_KEY_LENGTH = 255;
const MAX_CHANNELS = 100;
const MAX_PRESENCE_LENGTH = 4000;
const MAX_SHOWN = 5;
const SHOWN_WITHIN_MS = 30_000;
const TOO_MANY_PRESENT = 'Too many presence messages per second';
// Clients that read too slowly are disconnected. They reconnect and load what they missed.
const MAX_UNREAD_BYTES = 16 * 1024 * 1024;

/** The websocket of one client, with the topics that it has joined. */
export class Connection {
  readonly version: FrameVersion;
  #socket: WebSocket;
  #key: string;
  #services: Services;
  #channels = new Map<string, Joined>();
  #hasAnswered = true;

  /** `key` is used as the client's token until the client sends its own. */
  constructor(socket: WebSocket, version: FrameVersion, key: string, services: Services) {
    this.version = version;
    this.#socket = socket;
    this.#key = key;
    this.#services = services;
  }

  /** Handles one message after the other until the connection closes. The next ones wait. */
  async serve() {
    this.#socket.on('error', () => {}); // The connection closes after an error.
    this.#socket.on('pong', () => {
      this.#hasAnswered = true;
    });
    try {
      const messages = on(this.#socket, 'message', { close: ['close'], highWaterMark: 16 });
      for await (const [data, isBinary] of messages) {
        const frame = decodeFrame(data, isBinary);
        if (frame) await this.#answer(frame);
      }
    } catch {
      // Invalid websocket data, or too much of it. The connection has been closed.
    }
    for (const channel of this.#channels.values()) this.#services.topics.leave(channel);
  }

  post({ data, binary }: EncodedFrame) {
    if (this.#socket.bufferedAmount > MAX_UNREAD_BYTES) this.#socket.terminate();
    else this.#socket.send(data, { binary });
  }

  /** Closes the connection if the client has not answered the previous ping. */
  ping() {
    if (!this.#hasAnswered) return this.#socket.terminate();
    this.#hasAnswered = false;
    this.#socket.ping();
  }

  closeExpired(now = Date.now()) {
    for (const channel of this.#channels.values())
      if (channel.expiresAt <= now) this.#close(channel, 'The access token has expired.');
  }

  async #answer(frame: Frame) {
    try {
      await this.#act(frame);
    } catch (error) {
      this.#reply(frame, 'error', { reason: (error as Error).message });
    }
  }

  async #act(frame: Frame) {
    const { topic, event, payload } = frame;
    if (event === 'heartbeat') return this.#reply(frame);
    if (event === 'phx_join') return this.#join(frame);

    const channel = this.#channels.get(topic);
    if (event === 'phx_leave') {
      this.#reply(frame);
      return channel && this.#close(channel);
    }
    if (!channel) throw new Error('This topic is not joined.');
    if (event === 'access_token') return this.#renew(channel, payload.access_token);
    if (event === 'broadcast') this.#broadcast(channel, payload);
    else if (event === 'presence') this.#showPresence(channel, payload);
    else throw new Error('This event is unknown.');
    if (event === 'presence' || channel.confirms) this.#reply(frame);
  }

  async #join(frame: Frame) {
    const config = fieldsOf(frame.payload.config);
    const [broadcast, presence] = [fieldsOf(config.broadcast), fieldsOf(config.presence)];
    const presenceKey = String(presence.key || randomUUID());
    if (config.private !== true) throw new Error('Only private channels are open here.');
    if (!frame.topic.startsWith(PREFIX)) throw new Error('This topic is unknown.');
    if (presenceKey.length > MAX_KEY_LENGTH) throw new Error('The presence key is too long.');

    const topic = frame.topic.slice(PREFIX.length);
    const admission = await this.#admit(topic, frame.payload.access_token).catch(
      async (refusal) => {
        await sleep(this.#services.refusalMs);
        throw refusal;
      },
    );
    const earlier = this.#channels.get(frame.topic);
    if (earlier) this.#close(earlier);
    if (this.#channels.size >= MAX_CHANNELS) throw new Error('Too many channels are open.');
    const channel = {
      ...admission,
      topic,
      client: this,
      joinRef: frame.joinRef,
      confirms: broadcast.ack === true,
      hearsItself: broadcast.self === true,
      followsPresence: presence.enabled === true,
      presenceKey,
      shownAt: [],
    };
    this.#channels.set(frame.topic, channel);
    this.#reply(frame, 'ok', { postgres_changes: [] });
    this.#services.topics.join(channel);
    if (channel.followsPresence && !this.#services.mayTellPresence(1))
      return this.#close(channel, TOO_MANY_PRESENT);
    // Until the service is connected, broadcasts from SQL are lost, although the topic is joined.
    const connecting = this.#services.connect();
    if (broadcast.replication_ready === true)
      void connecting
        .then(() => sleep(this.#services.readyMs(topic)))
        .then(() => this.#say(channel, 'ok', 'Replication connection established'));
  }

  /** A new token, or the bare key after signing out, can have fewer rights than the last one. */
  async #renew(channel: Joined, token: unknown) {
    try {
      Object.assign(channel, await this.#admit(channel.topic, token));
      if (!channel.rights.sends.includes('presence')) this.#services.topics.untrack(channel);
    } catch (error) {
      this.#close(channel, (error as Error).message);
    }
  }

  async #admit(topic: string, token: unknown) {
    const claims = this.#services.tokens.check(typeof token === 'string' ? token : this.#key);
    const rights = await this.#services.rightsOn(claims, topic);
    // The right to see presence is not enough to join.
    if (!rights.receives.includes('broadcast'))
      throw new Error(
        `Unauthorized: You do not have permissions to read from this Channel topic: ${topic}`,
      );
    return { rights, expiresAt: (claims.exp ?? Number.POSITIVE_INFINITY) * 1000 };
  }

  #broadcast(channel: Joined, { event, payload }: Fields) {
    if (!channel.rights.sends.includes('broadcast'))
      throw new Error('You do not have permissions to send to this topic.');
    this.#services.topics.broadcast(channel.topic, event, payload, channel);
  }

  #showPresence(channel: Joined, { event, payload }: Fields) {
    if (!channel.rights.sends.includes('presence'))
      throw new Error('You do not have permissions to be present on this topic.');
    const now = Date.now();
    channel.shownAt = [...channel.shownAt.filter((at) => at > now - SHOWN_WITHIN_MS), now];
    if (channel.shownAt.length > MAX_SHOWN)
      return this.#close(channel, 'Client presence rate limit exceeded');
    const { topics, mayTellPresence } = this.#services;
    if (!mayTellPresence(topics.countWatching(channel.topic)))
      return this.#close(channel, TOO_MANY_PRESENT);
    if (event === 'untrack') return topics.untrack(channel);
    const shown = fieldsOf(payload);
    if (JSON.stringify(shown).length > MAX_PRESENCE_LENGTH)
      throw new Error('This presence is too large.');
    topics.track(channel, shown);
  }

  #close(channel: Joined, problem?: string) {
    const { topic, joinRef } = channel;
    const name = PREFIX + topic;
    if (!this.#channels.delete(name)) return;
    this.#services.topics.leave(channel);
    if (problem) this.#say(channel, 'error', problem);
    this.#send({ joinRef, ref: joinRef, topic: name, event: 'phx_close', payload: {} });
  }

  #say({ topic, joinRef }: Joined, status: string, message: string) {
    const payload = { extension: 'system', status, message, channel: topic };
    this.#send({ joinRef, ref: null, topic: PREFIX + topic, event: 'system', payload });
  }

  #reply({ joinRef, ref, topic }: Frame, status = 'ok', response: Fields = {}) {
    const payload = { status, response };
    this.#send({ joinRef, ref, topic, event: 'phx_reply', payload });
  }

  #send(frame: Frame) {
    this.post(encodeFrame(this.version, frame));
  }
}
