import type { MessageRecord } from '@/core/storage/messageRecord';
import { isDeleted } from '../format/messageFlags';
import { messagePreview, quoteOf } from '../format/messagePreview';
import { toMillis } from '../format/times';
import type { MessagePage } from '../receiving/messageReceiver';
import type { ApplyResult } from '../receiving/storeRows';

/** The loaded part of a conversation, with the oldest message first and without gaps. */
export interface MessageWindow extends MessagePage {
  /** True after a jump far back, when newer messages are not loaded yet. */
  hasNewer: boolean;
}

const UNREADABLE = messagePreview('unavailable', undefined);

/**
 * Returns the loaded messages with one that is new or has changed. Skips a message outside the
 * loaded part, because it would leave a gap. Scrolling there loads it.
 */
export function withMessage(window: MessageWindow, message: MessageRecord): MessageRecord[] {
  const { hasMore, hasNewer } = window;
  if (message.deletedAt) return withoutMessage(window.messages, message.id);
  // Quotes keep the text as it was at the time of the reply. They change only if the message could
  // not be read before, or was deleted.
  const messages = withQuotes(window.messages, message.id, (quote) =>
    quote === UNREADABLE || isDeleted(message) ? quoteOf(message) : quote,
  );
  const index = messages.findLastIndex(({ id }) => id === message.id);
  const known = messages[index];
  const changed = { ...known, ...message };
  if (known?.createdAt === message.createdAt) return messages.with(index, changed);

  const others = known ? messages.toSpliced(index, 1) : messages;
  // Searches from the end, because nearly all messages belong there.
  const place = others.findLastIndex((other) => !comesAfter(other, changed)) + 1;
  const isOutside = (place === 0 && hasMore) || (place === others.length && hasNewer);
  if (isOutside && !known && others.length > 0) return messages;
  return others.toSpliced(place, 0, changed);
}

/**
 * Messages that are being sent come last, because the server gives them a later time when they
 * arrive.
 */
function comesAfter(one: MessageRecord, other: MessageRecord): boolean {
  if (isOnItsWay(one) !== isOnItsWay(other)) return isOnItsWay(one);
  return toMillis(one.createdAt) > toMillis(other.createdAt);
}

const isOnItsWay = ({ status }: MessageRecord): boolean => status === 'sending';

/** Moves messages that are being sent to the end. The others must be sorted by time. */
const inOrder = (messages: MessageRecord[]): MessageRecord[] =>
  messages.some(isOnItsWay)
    ? [...messages.filter((one) => !isOnItsWay(one)), ...messages.filter(isOnItsWay)]
    : messages;

export const withoutMessage = (messages: MessageRecord[], messageId: string): MessageRecord[] =>
  withQuotes(messages, messageId, () => null).filter(({ id }) => id !== messageId);

function withQuotes(
  messages: MessageRecord[],
  quotedId: string,
  change: (quote: string | null) => string | null,
): MessageRecord[] {
  const changes = ({ replyToMessageId, replyPreview }: MessageRecord) =>
    replyToMessageId === quotedId && change(replyPreview) !== replyPreview;
  if (!messages.some(changes)) return messages;
  return messages.map((one) =>
    changes(one) ? { ...one, replyPreview: change(one.replyPreview) } : one,
  );
}

/** Returns the loaded messages after changes that were received from the backend. */
export const withResults = (window: MessageWindow, results: ApplyResult[]): MessageRecord[] =>
  results.reduce((messages, result) => {
    const current = { ...window, messages };
    switch (result.kind) {
      case 'message':
        return withMessage(current, result.message);
      case 'reaction':
      case 'edited':
        return withMessage(current, result.target);
      case 'deleted':
        return result.tombstone
          ? withMessage(current, result.tombstone)
          : withoutMessage(messages, result.id);
      default:
        return messages;
    }
  }, window.messages);

/** Adds the newest messages, and keeps older ones that are already loaded. */
export function withNewestPage(window: MessageWindow, page: MessagePage): MessageWindow {
  const { messages, hasMore } = window;
  const newest = withLater(page.messages, messages);
  const start = messages.findIndex(({ id }) => id === newest[0]?.id);
  return start > 0
    ? { messages: joined(messages.slice(0, start), newest), hasMore, hasNewer: false }
    : { messages: newest, hasMore: page.hasMore, hasNewer: false };
}

/** Returns the newest stored messages, followed by those that were shown after they were read. */
export function withLater(read: MessageRecord[], shown: MessageRecord[]): MessageRecord[] {
  const ids = new Set(read.map(({ id }) => id));
  const last = read.findLast((one) => !isOnItsWay(one));
  const later = shown.filter((one) => !ids.has(one.id) && (!last || comesAfter(one, last)));
  return inOrder([...read, ...later]);
}

/** Joins two parts that follow each other. They may overlap. */
export function joined(earlier: MessageRecord[], later: MessageRecord[]): MessageRecord[] {
  const ids = new Set(later.map(({ id }) => id));
  return [...earlier.filter(({ id }) => !ids.has(id)), ...later];
}
