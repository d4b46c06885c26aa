import { callProcedure } from '@/core/backend';
import { between } from '../../model/chance';
import { isThread, type SpaceChannel } from '../../model/channel';
import type { SpaceMessage } from '../../model/message';
import type { OwnStatus, Space, SpaceSnapshot } from '../../model/space';
import { SpacesError } from '../refusals';
import { type SpacesEvent, SpacesListeners } from '../spacesEvents';
import { ChannelFeed } from './channelFeed';
import { decodeMessage } from './decodeMessage';
import { FollowedTopic, RecentTopics } from './followedTopic';
import { spaceCrypto } from './keys/spaceCrypto';
import { NamedReader } from './namedReader';
import { SpacePresence } from './spacePresence';
import { SpaceViews } from './spaceViews';
import {
  toChannel,
  toEvent,
  toRole,
  type WireChannel,
  type WireMessage,
  type WireNews,
} from './wire';

const MOST_SPACE_TOPICS = 40;
const MOST_CHANNEL_TOPICS = 10;
/**
 * Devices that have a key wait for a random time before they share it, at most this long for each
 * person present. So one of them shares it soon, and the others have nothing left to do.
 */
const KEY_DELAY_PER_PERSON_MS = 100;

/**
 * What the operations on the server share: the person's spaces and channels, the topics that keep
 * them up to date, and the conversion of the server's events into the app's.
 */
export class HostedSpaces {
  readonly listeners = new SpacesListeners();
  /**
   * The person's spaces. Events of other spaces are ignored, so that a late event can't bring back
   * a space that was left or deleted.
   */
  readonly spaces = new Map<string, Space>();
  /** The channels that the person may view. */
  readonly channels = new Map<string, SpaceChannel>();
  readonly #spaceTopics = new RecentTopics(MOST_SPACE_TOPICS, (id) => this.#joinSpace(id));
  readonly #views = new SpaceViews({
    hear: (news) => this.#hear(news),
    onMissed: (spaceId) => this.#catchUpWith(spaceId),
  });
  readonly #feeds = new RecentTopics(
    MOST_CHANNEL_TOPICS,
    (id) => new ChannelFeed(id, this.emit, (messages) => this.decode(messages)),
  );
  readonly #changedChannels = new NamedReader((ids) => this.#readChannels(ids));
  readonly #deletedChannels = new Set<string>();
  /** Channels with locked messages, which are loaded again when the Space key arrives. */
  readonly #lockedChannels = new Set<string>();
  readonly #keyTimers = new Map<string, ReturnType<typeof setTimeout>>();
  me = '';
  #presence = new SpacePresence('', () => {});
  #ownTopic?: FollowedTopic;
  /**
   * Counts how often the person has joined or lost a space. Responses to requests from before the
   * last change are out of date.
   */
  #membershipChanges = 0;
  #isStopped = false;

  readonly emit = (event: SpacesEvent): void => this.listeners.emit(event);

  async start(myId: string): Promise<void> {
    if (this.#isStopped) return;
    this.me = myId;
    this.#presence = new SpacePresence(myId, this.emit);
    spaceCrypto.setUser(myId, (spaceId) => this.#unlock(spaceId));
    this.#ownTopic = new FollowedTopic(`spuser:${myId}`, {
      listen: (channel) =>
        channel.on('broadcast', { event: 'ev' }, ({ payload }) => this.#hear(payload)),
      onMissed: () => this.emit({ type: 'reload' }),
    });
    await this.#ownTopic.joined();
  }

  stop(): void {
    this.#isStopped = true;
    this.#changedChannels.stop();
    this.listeners.clear();
    for (const spaceId of this.spaces.keys()) this.#forget(spaceId);
    this.#ownTopic?.leave();
    spaceCrypto.setUser(null);
  }

  setPresence(status: OwnStatus, activity: string | null): void {
    const before = JSON.stringify(this.#presence.shown);
    this.#presence.setOwn(status, activity);
    const { shown } = this.#presence;
    // Send only real changes. The service allows only a few within half a minute, and the next one
    // may have to hide the person.
    if (JSON.stringify(shown) === before) return;
    for (const topic of this.#spaceTopics.byId.values()) topic.show(shown);
  }

  // The next two methods join only topics of known spaces and channels, because a refused join
  // delays the whole connection.

  watchSpace(spaceId: string): void {
    if (!this.spaces.has(spaceId)) return;
    this.#spaceTopics.use(spaceId);
    this.#views.use(spaceId);
  }

  feedOf(channelId: string): ChannelFeed | null {
    return this.channels.has(channelId) ? this.#feeds.use(channelId) : null;
  }

  /**
   * The topic of a watched channel. Loading messages of another channel doesn't join its topic,
   * which could replace that of a watched one.
   */
  topicOf(channelId: string): FollowedTopic | undefined {
    return this.#feeds.byId.get(channelId)?.topic;
  }

  /**
   * Waits until the topics are joined. Call it before loading the data whose changes they report.
   * Throws after signing out, so that nothing is loaded for the old account.
   */
  async waitFor(...topics: (FollowedTopic | undefined)[]): Promise<void> {
    await Promise.all(topics.map((topic) => topic?.joined()));
    if (this.#isStopped) throw new Error('Not signed in');
  }

  async listSpaces(): Promise<Space[]> {
    const changes = this.#membershipChanges;
    const answer = await callProcedure('space_list_mine');
    const spaces = answer.map(({ views: _, ...space }) => space);
    if (this.#isStopped) return [];
    if (changes !== this.#membershipChanges) return this.listSpaces();
    for (const spaceId of this.spaces.keys())
      if (!spaces.some(({ id }) => id === spaceId)) this.removeSpace(spaceId);
    for (const space of spaces) this.spaces.set(space.id, space);
    for (const { id, views } of answer) this.#views.set(id, views);
    return spaces;
  }

  async getSnapshot(spaceId: string): Promise<SpaceSnapshot> {
    if (this.spaces.has(spaceId) && this.#spaceTopics.hasRoom) this.#spaceTopics.use(spaceId);
    await this.waitFor(this.#spaceTopics.byId.get(spaceId), ...this.#views.topicsOf(spaceId));
    const changes = this.#membershipChanges;
    const channelsBefore = this.#channelsOf(spaceId);
    const answer = await callProcedure('space_get_snapshot', { p_space: spaceId });
    if (!answer) {
      if (changes !== this.#membershipChanges && this.spaces.has(spaceId))
        return this.getSnapshot(spaceId);
      this.removeSpace(spaceId);
      throw new SpacesError('Space not found');
    }

    const { views, ...wire } = answer;
    const channels = wire.channels.map(toChannel);
    if (this.spaces.has(spaceId)) {
      // There are new views. Join their topics before loading the data whose changes they report.
      if (this.#views.set(spaceId, views)) return this.getSnapshot(spaceId);
      this.spaces.set(spaceId, wire.space);
      const viewed = new Set(channels.map(({ id }) => id));
      for (const { id } of channelsBefore) if (!viewed.has(id)) this.#forgetChannel(id);
      for (const channel of channels) this.channels.set(channel.id, channel);
      void this.tendKeys(spaceId);
    }
    const users = wire.users.map((user) => this.#presence.withStatus(user));
    return { ...wire, channels, roles: wire.roles.map(toRole), users };
  }

  addSpace(space: Space): Space {
    if (this.#isStopped) return space;
    this.#membershipChanges++;
    this.spaces.set(space.id, space);
    this.emit({ type: 'space.upsert', space });
    return space;
  }

  removeSpace(spaceId: string): void {
    this.#forget(spaceId);
    this.emit({ type: 'space.remove', spaceId });
  }

  addChannel(wire: WireChannel): SpaceChannel {
    const channel = toChannel(wire);
    if (!this.spaces.has(channel.spaceId) || this.#deletedChannels.has(channel.id)) return channel;
    this.#putChannel(channel);
    return channel;
  }

  async decode(wire: WireMessage[]): Promise<SpaceMessage[]> {
    const users = wire.flatMap(({ formerMembers }) => formerMembers);
    if (users.length > 0)
      this.emit({
        type: 'user.upsert',
        users: users.map((user) => this.#presence.withStatus(user)),
      });
    return Promise.all(
      wire.map(async (one) => {
        const message = await decodeMessage(one);
        if (message.locked) this.#lockedChannels.add(message.channelId);
        return message;
      }),
    );
  }

  /** Loads, creates or shares the key of a private space. */
  async tendKeys(spaceId: string): Promise<void> {
    if (this.spaces.get(spaceId)?.mode !== 'private') return;
    // Ignore errors, because loading the next snapshot retries this, and so does sending.
    await spaceCrypto.ensureKeys(spaceId).catch(() => {});
  }

  #joinSpace(spaceId: string): FollowedTopic {
    const topic: FollowedTopic = new FollowedTopic(
      `space:${spaceId}`,
      {
        listen: (channel) =>
          channel.on('broadcast', { event: 'ev' }, ({ payload }) => {
            // The person's own topic reports if they have left or were removed.
            if (payload.type !== 'member.remove' || payload.userId !== this.me) this.#hear(payload);
          }),
        onPresence: (present) => {
          if (this.#spaceTopics.byId.get(spaceId) === topic) this.#presence.hear(spaceId, present);
        },
        onMissed: () => this.#catchUpWith(spaceId),
        onLeave: () => this.#presence.hear(spaceId, {}),
      },
      this.me,
    );
    topic.show(this.#presence.shown);
    return topic;
  }

  #catchUpWith(spaceId: string): void {
    // During a reconnect, the person's own topic may be joined later than this one. It then reloads
    // all spaces.
    if (this.#ownTopic?.isJoined) this.emit({ type: 'refresh', spaceId });
  }

  #hear(event: WireNews): void {
    const { spaceId } = event;
    if (event.type === 'space.joined') {
      if (!this.spaces.has(spaceId)) void this.#lookForSpaces();
      return;
    }
    if (!this.spaces.has(spaceId)) return;

    if (event.type === 'key.wanted') this.#shareKey(spaceId, event.isMine);
    else if (event.type === 'key.shared') void this.tendKeys(spaceId);
    else if (event.type === 'channel.changed') this.#hearOfChannel(event.channelId, event.revision);
    else {
      const converted = toEvent(event, (user) => this.#presence.withStatus(user));
      this.#keepUp(converted);
      this.emit(converted);
    }
  }

  #keepUp(event: SpacesEvent): void {
    switch (event.type) {
      case 'space.upsert':
        this.spaces.set(event.space.id, event.space);
        break;
      case 'space.remove':
        this.#forget(event.spaceId);
        break;
      case 'member.remove':
        if (event.userId === this.me) this.#forget(event.spaceId);
        break;
      case 'channel.upsert':
        this.channels.set(event.channel.id, event.channel);
        break;
      case 'channel.bump': {
        const known = this.channels.get(event.channelId);
        const { lastMessageId, messageCount, createdAt: lastActivityAt } = event;
        if (known)
          this.channels.set(known.id, { ...known, lastMessageId, messageCount, lastActivityAt });
        break;
      }
      case 'channel.remove':
        this.#deletedChannels.add(event.channelId);
        for (const { id, type, parentId } of this.#channelsOf(event.spaceId))
          if (id === event.channelId || (isThread(type) && parentId === event.channelId))
            this.#forgetChannel(id);
        break;
    }
  }

  #hearOfChannel(channelId: string, revision?: number): void {
    const known = this.channels.get(channelId);
    if (known && revision !== undefined) this.#putChannel({ ...known, revision });
    else this.#changedChannels.add(channelId);
  }

  #putChannel(channel: SpaceChannel): void {
    this.channels.set(channel.id, channel);
    this.emit({ type: 'channel.upsert', channel });
  }

  async #readChannels(ids: string[]): Promise<void> {
    try {
      const { channels, stages } = await callProcedure('space_get_channels', { p_channels: ids });
      for (const channel of channels) this.addChannel(channel);
      for (const stage of stages) this.emit({ type: 'stage.upsert', stage });
    } catch {
      this.emit({ type: 'reload' });
    }
  }

  /**
   * Loads the person's spaces to find one that they have joined. The event may be late, and they
   * may have left again.
   */
  async #lookForSpaces(): Promise<void> {
    const known = new Set(this.spaces.keys());
    try {
      for (const space of await this.listSpaces()) if (!known.has(space.id)) this.addSpace(space);
    } catch {
      this.emit({ type: 'reload' });
    }
  }

  #shareKey(spaceId: string, isForOwnDevice = false): void {
    if (!spaceCrypto.canShare(spaceId)) return;
    // Share without a delay, because the old phone may be in the background, where timers don't
    // run.
    if (isForOwnDevice) return void this.tendKeys(spaceId);
    if (this.#keyTimers.has(spaceId)) return;
    const share = () => {
      this.#keyTimers.delete(spaceId);
      void this.tendKeys(spaceId);
    };
    const delayMs = between(0, this.#presence.countIn(spaceId) * KEY_DELAY_PER_PERSON_MS);
    this.#keyTimers.set(spaceId, setTimeout(share, delayMs));
  }

  #unlock(spaceId: string): void {
    this.emit({ type: 'key.received' });
    for (const { id: channelId } of this.#channelsOf(spaceId))
      if (this.#lockedChannels.delete(channelId)) this.emit({ type: 'messages.reload', channelId });
  }

  #channelsOf(spaceId: string): SpaceChannel[] {
    return [...this.channels.values()].filter((channel) => channel.spaceId === spaceId);
  }

  #forget(spaceId: string): void {
    this.#membershipChanges++;
    this.spaces.delete(spaceId);
    this.#spaceTopics.leave(spaceId);
    this.#views.set(spaceId, []);
    for (const { id } of this.#channelsOf(spaceId)) this.#forgetChannel(id);
    clearTimeout(this.#keyTimers.get(spaceId));
    this.#keyTimers.delete(spaceId);
  }

  #forgetChannel(channelId: string): void {
    this.channels.delete(channelId);
    this.#feeds.leave(channelId);
  }
}
