/*
 * Computes the next state of the spaces from one event without modifying the old state. reduce
 * picks the case and leaves most of the work to small helpers; inSpace replaces parts of one
 * space's data. Messages and read states are kept by channel id outside that data, so removing a
 * space or channel must also clear them through forgetChannels. A new message can be reported by
 * its own event and by a bump of its channel, in either order. Both paths end in
 * withMentionCounted, which remembers message ids so that a mention counts once.
 */
import type { ChannelBump, SpacesEvent, UserChange } from '../backend/spacesEvents';
import { isThread } from '../model/channel';
import { readUpTo, type SpaceMessage, withMention } from '../model/message';
import type { SpaceSnapshot, SpaceUser } from '../model/space';
import type { VoiceState } from '../model/voice';
import { holds, liesBefore, withMessage, withoutMessage } from './messagePage';
import {
  findChannel,
  findSpaceOfChannel,
  NO_DATA,
  type SpaceData,
  type SpacesState,
} from './spacesState';

/**
 * A typing entry holds the time at which it ends: at 1000 the entry becomes 10000, and another
 * event moves it further. No event is needed for it to end, so readers have to compare it with the
 * time.
 */
export const TYPING_MS = 9000;
/**
 * The oldest entry drops out when the list grows beyond this, so the state doesn't grow without
 * end.
 */
const REMEMBERED_MENTIONS = 200;

/**
 * Passed in with the event, so reduce itself reads neither a clock nor settings.
 */
export interface Circumstances {
  now: number;
  suppressEveryone: boolean;
}

/** The state after an event. */
export function reduce(
  state: SpacesState,
  event: SpacesEvent,
  circumstances: Circumstances,
): SpacesState {
  switch (event.type) {
    case 'space.upsert': {
      const { space } = event;
      const { spaces, spaceOrder } = state;
      // A known space keeps its place in the order, and a new one goes to the end. Its channels
      // and members come with a snapshot or with their own events.
      return {
        ...state,
        spaces: { ...spaces, [space.id]: space },
        spaceOrder: spaceOrder.includes(space.id) ? spaceOrder : [...spaceOrder, space.id],
      };
    }
    case 'space.remove':
      return withoutSpace(state, event.spaceId);
    case 'snapshot': {
      const { snapshot, meanwhile = [] } = event;
      // The snapshot replaces the lists of the space completely, so later events are applied again
      // on top of it.
      const next = meanwhile.reduce(
        (sofar, later) => reduce(sofar, later, circumstances),
        withSnapshot(state, snapshot),
      );
      // Compares after those events, so a channel that only they contain does not lose its
      // messages.
      return forgetChannels(next, lostChannelIds(state, next, snapshot.space.id));
    }
    case 'channel.upsert':
      return inSpace(state, event.channel.spaceId, ({ channels }) => ({
        channels: upsert(channels, event.channel, 'id'),
      }));
    case 'channel.remove':
      return withoutChannel(state, event.spaceId, event.channelId);
    case 'role.upsert':
      return inSpace(state, event.role.spaceId, ({ roles }) => ({
        roles: upsert(roles, event.role, 'id'),
      }));
    case 'role.remove':
      return inSpace(state, event.spaceId, ({ roles }) => ({
        roles: roles.filter(({ id }) => id !== event.roleId),
      }));
    case 'member.upsert': {
      const { member, user } = event;
      // A user sent along replaces the known one completely, whereas user.upsert merges.
      const users = user ? { ...state.users, [user.id]: user } : state.users;
      return inSpace({ ...state, users }, member.spaceId, ({ members }) => ({
        members: upsert(members, member, 'userId'),
      }));
    }
    case 'member.remove':
      // When the person themselves is removed, the whole space goes, not just one row of the
      // member list.
      if (event.userId === state.me?.id) return withoutSpace(state, event.spaceId);
      return inSpace(state, event.spaceId, ({ members }) => ({
        members: members.filter(({ userId }) => userId !== event.userId),
      }));
    case 'user.upsert':
      return withUsers(state, event.users);
    case 'message.upsert':
      return withArrived(state, event.message, circumstances);
    case 'message.remove': {
      const page = state.messages[event.channelId];
      if (!page) return state;
      return {
        ...state,
        messages: { ...state.messages, [event.channelId]: withoutMessage(page, event.messageId) },
      };
    }
    case 'typing': {
      const { channelId, userId } = event;
      if (userId === state.me?.id) return state;
      const typists = { ...state.typing[channelId], [userId]: circumstances.now + TYPING_MS };
      return { ...state, typing: { ...state.typing, [channelId]: typists } };
    }
    case 'voice.upsert': {
      const { state: voice } = event;
      // Removes the person's voice states in all spaces first, so they are in one voice channel at
      // a time.
      const elsewhere = withoutVoice(state, ({ userId }) => userId === voice.userId);
      return inSpace(elsewhere, voice.spaceId, ({ voiceStates }) => ({
        voiceStates: [...voiceStates, voice],
      }));
    }
    case 'voice.remove': {
      // This event can arrive after the person has joined again, so compare the time of joining.
      const isGone = ({ userId, channelId, joinedAt }: VoiceState) =>
        userId === event.userId && channelId === event.channelId && joinedAt === event.joinedAt;
      // Speaking is stored by user id apart from the voice states, so it has to be cleared
      // separately.
      return withSpeaking(withoutVoice(state, isGone), event.userId, false);
    }
    case 'voice.speaking':
      return withSpeaking(state, event.userId, event.speaking);
    case 'stage.upsert':
      // Stage events carry no space id. If no space has the channel, inSpace returns the state
      // unchanged.
      return inSpace(state, findSpaceOfChannel(state, event.stage.channelId), ({ stages }) => ({
        stages: upsert(stages, event.stage, 'channelId'),
      }));
    case 'stage.remove':
      return inSpace(state, findSpaceOfChannel(state, event.channelId), ({ stages }) => ({
        stages: stages.filter(({ channelId }) => channelId !== event.channelId),
      }));
    case 'channel.bump':
      return withBump(state, event, circumstances);
    case 'key.received':
      // A counter, unlike a flag, also changes when a second key follows the first.
      return { ...state, keysReceived: state.keysReceived + 1 };
    default:
      return state;
  }
}

function inSpace(
  state: SpacesState,
  spaceId: string | undefined,
  change: (data: SpaceData) => Partial<SpaceData>,
): SpacesState {
  if (!spaceId) return state;
  // An event can come before the space has any data. It then creates the entry from NO_DATA.
  const data = state.data[spaceId] ?? NO_DATA;
  return { ...state, data: { ...state.data, [spaceId]: { ...data, ...change(data) } } };
}

function upsert<Item>(items: Item[], item: Item, key: keyof Item): Item[] {
  const index = items.findIndex((other) => other[key] === item[key]);
  // An existing item is replaced in a copy of the list and keeps its position. A new one is
  // appended.
  return index < 0 ? [...items, item] : items.with(index, item);
}

const without = <Value>(byId: Record<string, Value>, ids: string[]): Record<string, Value> =>
  Object.fromEntries(Object.entries(byId).filter(([id]) => !ids.includes(id)));

function withoutSpace(state: SpacesState, spaceId: string): SpacesState {
  // The channel ids are known only from the data that is removed below.
  const channelIds = state.data[spaceId]?.channels.map(({ id }) => id) ?? [];
  return {
    ...forgetChannels(state, channelIds),
    spaces: without(state.spaces, [spaceId]),
    data: without(state.data, [spaceId]),
    spaceOrder: state.spaceOrder.filter((id) => id !== spaceId),
    notif: state.notif.filter((setting) => setting.spaceId !== spaceId),
    activeSpaceId: state.activeSpaceId === spaceId ? null : state.activeSpaceId,
  };
}

/** Also removes the channel's threads, its voice states and its stage. */
function withoutChannel(state: SpacesState, spaceId: string, channelId: string): SpacesState {
  // Threads are channels of their own in the same list, linked to their channel by parentId.
  const threadIds = (state.data[spaceId] ?? NO_DATA).channels
    .filter(({ type, parentId }) => isThread(type) && parentId === channelId)
    .map(({ id }) => id);
  const gone = [channelId, ...threadIds];
  return inSpace(forgetChannels(state, gone), spaceId, ({ channels, voiceStates, stages }) => ({
    channels: channels.filter(({ id }) => !gone.includes(id)),
    voiceStates: voiceStates.filter((voice) => voice.channelId !== channelId),
    stages: stages.filter((stage) => stage.channelId !== channelId),
  }));
}

/** Removes the messages and read states of these channels from the device. */
function forgetChannels(state: SpacesState, channelIds: string[]): SpacesState {
  // Without this, new objects would replace messages and readStates although nothing is removed,
  // and everything that compares them would see a change.
  if (channelIds.length === 0) return state;
  return {
    ...state,
    messages: without(state.messages, channelIds),
    readStates: without(state.readStates, channelIds),
  };
}

function withSnapshot(state: SpacesState, { space, users, ...lists }: SpaceSnapshot): SpacesState {
  return {
    ...withUsers(state, users),
    spaces: { ...state.spaces, [space.id]: space },
    data: { ...state.data, [space.id]: { ...lists, loaded: true } },
  };
}

/** Channels that were deleted while offline, or that the person may no longer view. */
function lostChannelIds(before: SpacesState, after: SpacesState, spaceId: string): string[] {
  const left = new Set(after.data[spaceId]?.channels.map(({ id }) => id));
  // With a, b and c before and a, c and d after, only b is lost.
  return (before.data[spaceId] ?? NO_DATA).channels
    .map(({ id }) => id)
    .filter((id) => !left.has(id));
}

/** Used when somebody's presence arrives before their name. */
const NAMELESS: Omit<SpaceUser, 'id'> = { username: '', displayName: '', status: 'offline' };

function withUsers(state: SpacesState, changes: UserChange[]): SpacesState {
  const users = { ...state.users };
  // Later spreads win: defaults, then what is known, then the change. A change with just a status
  // keeps the known name, and several changes for one person in the list add up.
  for (const user of changes) users[user.id] = { ...NAMELESS, ...users[user.id], ...user };
  return { ...state, users };
}

/** False for changes of loaded messages, and for messages older than those. */
export function isNew({ messages }: SpacesState, message: SpaceMessage): boolean {
  // Without a page the message counts as new. Ask with the state before the event, because
  // afterwards the page holds the message.
  const page = messages[message.channelId];
  return !holds(page, message.id) && !liesBefore(page, message);
}

/**
 * The fields that a message and a channel bump share, so mentions can be counted from either.
 */
type Mentioning = Pick<
  SpaceMessage,
  'channelId' | 'authorId' | 'mentions' | 'mentionEveryone' | 'createdAt'
>;

export function mentionsMe(
  { me }: SpacesState,
  { authorId, mentions, mentionEveryone }: Mentioning,
  suppressEveryone = false,
): boolean {
  if (!me || authorId === me.id) return false;
  // suppressEveryone silences only mentions of everyone. A mention by id still counts.
  return mentions.includes(me.id) || (mentionEveryone && !suppressEveryone);
}

function withArrived(
  state: SpacesState,
  message: SpaceMessage,
  circumstances: Circumstances,
): SpacesState {
  const { id, channelId, authorId } = message;
  const page = state.messages[channelId];
  // An event for a message above the loaded ones, such as an edit, changes nothing here, not even
  // the mention count.
  if (liesBefore(page, message)) return state;
  const messages = page
    ? { ...state.messages, [channelId]: withMessage(page, message) }
    : state.messages;
  // Counts with the old state, because withMentionCounted skips messages that the page already
  // holds. With the new page, no mention in an open channel would count.
  const counted = withMentionCounted(state, id, message, circumstances);
  return { ...withoutTypist(counted, channelId, authorId), messages };
}

function withBump(
  state: SpacesState,
  bump: ChannelBump,
  circumstances: Circumstances,
): SpacesState {
  const { spaceId, channelId, lastMessageId, messageCount, authorId } = bump;
  const { createdAt: lastActivityAt } = bump;
  // withReadState must see the channel before the bump. Otherwise it would take the new
  // lastMessageId as read and the channel would not become unread.
  const bumped = inSpace(withReadState(state, channelId), spaceId, ({ channels }) => ({
    channels: channels.map((channel) =>
      channel.id === channelId
        ? { ...channel, lastMessageId, messageCount, lastActivityAt }
        : channel,
    ),
  }));
  // The person's own message, perhaps sent from another device, marks the channel as read up to
  // it.
  if (authorId !== state.me?.id)
    return withMentionCounted(bumped, lastMessageId, bump, circumstances);
  return {
    ...bumped,
    readStates: { ...state.readStates, [channelId]: readUpTo(channelId, lastMessageId) },
  };
}

/** A channel that was added after the start has no read state. It counts as read up to here. */
function withReadState(state: SpacesState, channelId: string): SpacesState {
  if (state.readStates[channelId]) return state;
  const lastReadMessageId = findChannel(state, channelId)?.lastMessageId;
  const read = { channelId, lastReadMessageId, mentionCount: 0 };
  return { ...state, readStates: { ...state.readStates, [channelId]: read } };
}

function withMentionCounted(
  state: SpacesState,
  messageId: string,
  message: Mentioning,
  { suppressEveryone }: Circumstances,
): SpacesState {
  const { channelId, createdAt } = message;
  const { messages, readStates, countedUntil, countedMentions } = state;
  if (!mentionsMe(state, message, suppressEveryone)) return state;
  // Counted already if the channel's countedUntil is at or after this message, or if its id is
  // remembered. The times are compared as text, which needs one common format.
  const isCounted =
    createdAt <= (countedUntil[channelId] ?? '') ||
    countedMentions.some(({ id }) => id === messageId);
  // A message that is already in the page is a change, for example an edit, and does not count
  // again.
  if (isCounted || holds(messages[channelId], messageId)) return state;
  const counted = { id: messageId, channelId, createdAt };
  return {
    ...state,
    readStates: { ...readStates, [channelId]: withMention(channelId, readStates[channelId]) },
    countedMentions: [...countedMentions, counted].slice(-REMEMBERED_MENTIONS),
  };
}

export function withoutTypist(state: SpacesState, channelId: string, userId: string): SpacesState {
  const typists = state.typing[channelId];
  // Returns the same object if the person wasn't typing, as with most messages that arrive without
  // a typing event.
  if (!typists?.[userId]) return state;
  return { ...state, typing: { ...state.typing, [channelId]: without(typists, [userId]) } };
}

function withoutVoice(state: SpacesState, isGone: (voice: VoiceState) => boolean): SpacesState {
  let next = state;
  // Searches every space but replaces only the data of those with a match, so the others keep
  // their objects.
  for (const [spaceId, { voiceStates }] of Object.entries(state.data))
    if (voiceStates.some(isGone))
      next = inSpace(next, spaceId, () => ({
        voiceStates: voiceStates.filter((voice) => !isGone(voice)),
      }));
  return next;
}

export function withSpeaking(state: SpacesState, userId: string, isSpeaking: boolean): SpacesState {
  // A missing entry equals false, so repeated events and a stop for somebody who never spoke
  // return the same state.
  if (isSpeaking === Boolean(state.speaking[userId])) return state;
  return { ...state, speaking: { ...state.speaking, [userId]: isSpeaking } };
}
