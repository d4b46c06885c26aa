/*
 * Implements reading, writing and searching of messages, and the start of threads. What a person
 * may read is decided in readableIn, and every new message, also the first one of a thread, is
 * stored by send. Operations find their records and check permissions, then change the stored
 * records in place and announce them. Because of these changes in place, callers get copies.
 */
import { generateUUID } from '@/core/backend';
import { isThread, type SpaceChannel } from '../../model/channel';
import {
  MESSAGE_PAGE_SIZE,
  readUpTo,
  type SpaceMessage,
  sortMsgs,
  withReactionToggled,
} from '../../model/message';
import { P } from '../../model/permissions';
import { findMessages } from '../../model/searchQuery';
import { checkedContent } from '../checkedContent';
import { SpacesError } from '../refusals';
import type { MessageOperations, NewThreadInput, OutgoingMessage } from '../spacesBackend';
import { postMessage } from './localDb';
import { copy, type LocalSpaces, nowIso } from './localSpaces';
import {
  allowedMentions,
  amTimedOut,
  guardianCheck,
  passSlowmode,
  requireAccess,
  requireNoTimeout,
  requireSending,
} from './sendingRules';

export const messageOperations = (
  local: LocalSpaces,
  onSent: (message: SpaceMessage) => void,
): MessageOperations => ({
  async fetchMessages(channelId, beforeId, limit = MESSAGE_PAGE_SIZE) {
    const channel = local.findChannel(channelId);
    requireAccess(local, channel);
    const messages = sortMsgs(readableIn(local, channel));
    // With 120 messages and a limit of 50, no beforeId gives indexes 70 to 119. The id at index 70
    // then gives 20 to 69, and the id at index 20 gives the remaining 0 to 19. An unknown id
    // counts as none and gives the last page.
    const index = messages.findIndex(({ id }) => id === beforeId);
    const end = index < 0 ? messages.length : index;
    return copy(messages.slice(Math.max(0, end - limit), end));
  },

  async sendMessage(outgoing) {
    const message = send(local, outgoing);
    // The callback gets the stored record itself, and only the caller gets a copy.
    onSent(message);
    return copy(message);
  },

  async editMessage(messageId, channelId, typed) {
    const message = local.findMessage(channelId, messageId);
    const channel = local.findChannel(channelId);
    if (message.authorId !== local.me)
      throw new SpacesError('You can only edit your own messages.');
    // An edit doesn't go through checkSending, so slowmode doesn't hold it up.
    requireAccess(local, channel);
    requireNoTimeout(local, channel);
    const content = checkedContent(typed, message.attachments.length > 0);
    guardianCheck(local, channel, content);
    // The mentions come from the new text, or the message would keep those of the old one.
    const { mentions } = allowedMentions(local, channel, content);
    local.announceMessage(Object.assign(message, { content, mentions, editedAt: nowIso() }));
  },

  async deleteMessage(messageId, channelId) {
    // Throws for an unknown message, which removeMessages would pass over silently.
    const { authorId } = local.findMessage(channelId, messageId);
    const channel = local.findChannel(channelId);
    requireAccess(local, channel);
    // Deleting one's own message needs no permission beyond access and leaves no audit entry.
    if (authorId !== local.me) {
      local.requireChan(channel, P.MANAGE_MESSAGES, 'Manage Messages');
      const summary = `deleted a message by ${local.nameOf(authorId)} in #${channel.name}`;
      local.audit(channel.spaceId, 'MESSAGE_DELETE', summary, authorId);
    }
    removeMessages(local, channelId, ({ id }) => id === messageId);
  },

  async toggleReaction(messageId, channelId, emoji) {
    const message = local.findMessage(channelId, messageId);
    const channel = local.findChannel(channelId);
    // Joining or taking back a reaction that is already on the message needs only the right to
    // view the channel. Only an emoji that nobody has used there yet needs the permission to add
    // reactions.
    const isThere = message.reactions.some((reaction) => reaction.emoji === emoji);
    const needed = isThere ? P.VIEW_CHANNEL : P.ADD_REACTIONS;
    if (!local.may(channel, needed) || amTimedOut(local, channel))
      throw local.lackOf('Add Reactions', channel);
    message.reactions = withReactionToggled(message.reactions, emoji, local.me);
    local.announceMessage(message);
  },

  async setPinned(messageId, channelId, pinned) {
    const channel = local.findChannel(channelId);
    // Either of the two permissions is enough.
    if (!local.may(channel, P.PIN_MESSAGES) && !local.may(channel, P.MANAGE_MESSAGES))
      throw new SpacesError('You need the {{permission}} permission.', {
        permission: 'Pin Messages',
      });
    const message = Object.assign(local.findMessage(channelId, messageId), { pinned });
    const summary = `${pinned ? 'pinned' : 'unpinned'} a message in #${channel.name}`;
    local.audit(channel.spaceId, 'MESSAGE_PIN', summary, messageId);
    local.announceMessage(message);
  },

  async createThread(input) {
    // The thread is only built here. It is stored after its first text has passed the checks, so a
    // refused text leaves no empty thread behind.
    const thread = newThread(local, input);
    const { content } = input;
    if (content?.trim()) {
      // The text has to pass the Guardian check for the parent channel as well as the one for the
      // thread in checkSending.
      guardianCheck(
        local,
        local.findChannel(input.parentChannelId),
        checkedContent(content, false),
      );
      checkSending(local, thread, content);
    }
    addThread(local, thread);
    // Has to come after addThread, because send looks the channel up by its id. A blank text
    // creates the thread without a message.
    if (content?.trim()) onSent(send(local, { channelId: thread.id, content }));
    return copy(thread);
  },

  async searchMessages(spaceId, query) {
    // Threads are stored among the channels of the space, so they are searched too. Channels that
    // the person may not view add nothing.
    const readable = local.channels(spaceId).flatMap((channel) => readableIn(local, channel));
    return copy(findMessages(readable, local.db.users, query));
  },
});

/**
 * Returns the messages that this person may see. The result can be the stored array itself, so
 * callers must not change it.
 */
function readableIn(local: LocalSpaces, channel: SpaceChannel): SpaceMessage[] {
  if (!local.may(channel, P.VIEW_CHANNEL)) return [];
  const messages = local.messages(channel.id);
  if (local.may(channel, P.READ_MESSAGE_HISTORY)) return messages;
  const { joinedAt } = local.findMember(channel.spaceId);
  // Without the history permission, a member sees only what was written since joining. The times
  // are compared as text, which works only while both have the same UTC format, as nowIso gives.
  return messages.filter(({ createdAt }) => createdAt >= joinedAt);
}

function send(local: LocalSpaces, outgoing: Omit<OutgoingMessage, 'nonce'>): SpaceMessage {
  const { channelId, replyToId, attachments = [] } = outgoing;
  const channel = local.findChannel(channelId);
  const content = checkSending(local, channel, outgoing.content, attachments.length > 0);

  const message = local.newMessage(channel, {
    content,
    // The message that this one replies to may have been deleted.
    replyToId: local.messages(channelId).find(({ id }) => id === replyToId)?.id ?? null,
    attachments: local.may(channel, P.ATTACH_FILES) ? copy(attachments) : [],
    ...allowedMentions(local, channel, content),
  });
  postMessage(local.db, channel, message);
  // Only threads keep a count, and it starts at 0 in newThread.
  if (isThread(channel.type)) channel.messageCount = (channel.messageCount ?? 0) + 1;
  // Otherwise the person's own message would make the channel unread for them.
  local.db.readStates[channelId] = readUpTo(channelId, message.id);
  local.announceMessage(message);
  // The channel changed too: its last message, its activity time and, for a thread, its count.
  local.announceChannel(channel);
  return message;
}

/** Returns the text to send, or throws if the person may not send it. */
function checkSending(
  local: LocalSpaces,
  channel: SpaceChannel,
  typed: string,
  hasAttachments = false,
): string {
  requireNoTimeout(local, channel);
  requireSending(local, channel);
  const content = checkedContent(typed, hasAttachments);
  // Without the permission, a text is sent without its files. If there is no text, nothing would be
  // left.
  if (!content) local.requireChan(channel, P.ATTACH_FILES, 'Attach Files');
  passSlowmode(local, channel);
  guardianCheck(local, channel, content);
  return content;
}

/**
 * Checks no permission, so callers must do that first. The test runs twice for each message and
 * has to give the same answer both times.
 */
export function removeMessages(
  local: LocalSpaces,
  channelId: string,
  isGone: (message: SpaceMessage) => boolean,
): void {
  // Collected before the list is replaced, because each removed message needs its own event.
  const gone = local.messages(channelId).filter(isGone);
  local.db.messages[channelId] = local.messages(channelId).filter((message) => !isGone(message));
  for (const { id } of gone) local.announce({ type: 'message.remove', channelId, messageId: id });
}

/**
 * Checks the input and builds the thread without storing it.
 */
function newThread(local: LocalSpaces, input: NewThreadInput): SpaceChannel {
  const { parentChannelId, fromMessageId, isPrivate, tagIds = [] } = input;
  const parent = local.findChannel(parentChannelId);
  const { spaceId, tags = [] } = parent;
  // Tags that the parent doesn't have are dropped before the check for a required tag. A post with
  // only unknown tags is therefore refused where a tag is required.
  const appliedTags = tagIds.filter((tagId) => tags.some(({ id }) => id === tagId));
  // A forum post needs the right to send messages, not the right to create threads.
  if (parent.type === 'forum') {
    if (!local.may(parent, P.SEND_MESSAGES))
      throw new SpacesError('You can’t create posts in this forum.');
    if (parent.requireTag && appliedTags.length === 0)
      throw new SpacesError('This forum requires at least one tag.');
  } else {
    // A thread is neither of these types, so threads can't be nested.
    const hasThreads = parent.type === 'text' || parent.type === 'announcement';
    const needed = isPrivate ? P.CREATE_PRIVATE_THREADS : P.CREATE_PUBLIC_THREADS;
    if (!hasThreads || !local.may(parent, needed))
      throw new SpacesError('You can’t create threads here.');
  }
  const name = input.name.trim();
  if (!name) throw new SpacesError('Give it a title.');

  // An unknown message id isn't an error; the thread then has no starter message.
  const starter = local.messages(parent.id).find(({ id }) => id === fromMessageId);
  const createdAt = nowIso();
  return {
    id: generateUUID(),
    spaceId,
    type: isPrivate ? 'private_thread' : 'public_thread',
    parentId: parent.id,
    name,
    position: 0,
    overwrites: [],
    ownerId: local.me,
    appliedTags,
    messageCount: 0,
    starterMessageId: starter?.id ?? null,
    createdAt,
    lastActivityAt: createdAt,
  };
}

function addThread(local: LocalSpaces, thread: SpaceChannel): void {
  const { id, spaceId, parentId, starterMessageId } = thread;
  const parent = local.findChannel(parentId ?? '');
  const starter = local.messages(parent.id).find((message) => message.id === starterMessageId);
  // Reaches the database only because channels returns the stored array. For a space without one
  // it returns a new array, and the thread would be lost.
  local.channels(spaceId).push(thread);
  // Links the message to its thread. LocalSpaces.removeChannel clears this link again.
  if (starter) local.announceMessage(Object.assign(starter, { threadId: id }));
  local.audit(spaceId, 'THREAD_CREATE', `created thread ${thread.name} in #${parent.name}`, id);
  local.announceChannel(thread);
}
