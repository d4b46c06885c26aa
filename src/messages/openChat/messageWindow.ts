import type { MessageRecord } from '@/core/storage/messageRecord';
import { isDeleted } from '../format/messageFlags';
import { messagePreview, quoteOf } from '../format/messagePreview';
import { toMillis } from '../format/times';
import type { MessagePage } from '../receiving/messageReceiver';
import type { ApplyResult } from '../receiving/storeRows';

/** The part of a conversation that is loaded: oldest first, and without gaps. */
export interface MessageWindow extends MessagePage {
  /** After a jump far back: newer messages exist. */
  hasNewer: boolean;
}

const UNREADABLE = messagePreview('unavailable', undefined);

/**
 * With a message that is new or has changed. One that lies outside is left out, because others
 * would be missing between: it comes when the person scrolls there.
 */
export function withMessage(window: MessageWindow, message: MessageRecord): MessageRecord[] {
  const { hasMore, hasNewer } = window;
  if (message.deletedAt) return withoutMessage(window.messages, message.id);
  // A quote says what it said when it was answered, unless that could not be read or is gone.
  const messages = withQuotes(window.messages, message.id, (quote) =>
    quote === UNREADABLE || isDeleted(message) ? quoteOf(message) : quote,
  );
  const index = messages.findLastIndex(({ id }) => id === message.id);
  const known = messages[index];
  const changed = { ...known, ...message };
  if (known?.createdAt === message.createdAt) return messages.with(index, changed);

  const others = known ? messages.toSpliced(index, 1) : messages;
  // Nearly always the last place.
  const place = others.findLastIndex((other) => !comesAfter(other, changed)) + 1;
  const isOutside = (place === 0 && hasMore) || (place === others.length && hasNewer);
  if (isOutside && !known && others.length > 0) return messages;
  return others.toSpliced(place, 0, changed);
}

/** What is on its way stands last: the server gives it its time when it comes there. */
function comesAfter(one: MessageRecord, other: MessageRecord): boolean {
  if (isOnItsWay(one) !== isOnItsWay(other)) return isOnItsWay(one);
  return toMillis(one.createdAt) > toMillis(other.createdAt);
}

const isOnItsWay = ({ status }: MessageRecord): boolean => status === 'sending';

/** Of messages that are sorted by their times. */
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

/** With what was received from the backend. */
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

/** With the newest messages. What the person has loaded before them stays. */
export function withNewestPage(window: MessageWindow, page: MessagePage): MessageWindow {
  const { messages, hasMore } = window;
  const newest = withLater(page.messages, messages);
  const start = messages.findIndex(({ id }) => id === newest[0]?.id);
  return start > 0
    ? { messages: [...messages.slice(0, start), ...newest], hasMore, hasNewer: false }
    : { messages: newest, hasMore: page.hasMore, hasNewer: false };
}

/** The newest messages as they were read, and what has been shown since. */
export function withLater(read: MessageRecord[], shown: MessageRecord[]): MessageRecord[] {
  const ids = new Set(read.map(({ id }) => id));
  const last = read.findLast((one) => !isOnItsWay(one));
  const later = shown.filter((one) => !ids.has(one.id) && (!last || comesAfter(one, last)));
  return inOrder([...read, ...later]);
}

/** Two parts that follow each other. They may overlap. */
export function joined(earlier: MessageRecord[], later: MessageRecord[]): MessageRecord[] {
  const ids = new Set(later.map(({ id }) => id));
  return [...earlier.filter(({ id }) => !ids.has(id)), ...later];
}
