import type { MessageRecord } from '@/core/storage/messageRecord';
import type { Translate } from '@/i18n/translate';
import { toMillis } from '@/messages/format/times';
import { dayLabel } from '../timeTexts';

/** A row of a conversation. Its id stays the same while older messages are loaded above it. */
export type ThreadItem =
  | { kind: 'day'; id: string; label: string }
  | { kind: 'unread'; id: string; count: number }
  /** Messages in a row that this device could not read. */
  | { kind: 'locked'; id: string; count: number; runId: string }
  | MessageItem;

export interface MessageItem {
  kind: 'msg';
  id: string;
  message: MessageRecord;
  /** Whether the message is first or last in a run by one person without a long pause. */
  firstOfRun: boolean;
  lastOfRun: boolean;
}

interface Thread {
  /** The oldest first, as are the rows. */
  messages: MessageRecord[];
  /** The message above which the unread ones begin. */
  unreadAnchorId?: string;
  unreadCount: number;
  /** Runs of unreadable messages that the person has opened. */
  revealedRuns: ReadonlySet<string>;
}

const RUN_GAP_MS = 5 * 60_000;

export function threadItems(t: Translate, thread: Thread, now = Date.now()): ThreadItem[] {
  const { messages, unreadAnchorId, unreadCount, revealedRuns } = thread;
  const items: ThreadItem[] = [];
  let run: LockedRun = { start: 0, count: 0, isCollapsed: false };

  for (const [i, message] of messages.entries()) {
    const { id, createdAt } = message;
    const previous = messages[i - 1];
    const next = messages[i + 1];

    if (isLocked(message) && !(previous && isLocked(previous)))
      run = lockedRunAt(messages, i, revealedRuns);
    const isCollapsed = isLocked(message) && run.isCollapsed;
    if (isCollapsed && i > run.start) continue;

    if (!previous || !isSameDay(previous, message))
      items.push({ kind: 'day', id: `day-${id}`, label: dayLabel(t, createdAt, now) });
    if (isCollapsed) {
      items.push({ kind: 'locked', id: `locked-${id}`, count: run.count, runId: id });
      continue;
    }
    const isAnchor = id === unreadAnchorId;
    if (isAnchor) items.push({ kind: 'unread', id: 'unread-divider', count: unreadCount });
    items.push({
      kind: 'msg',
      id,
      message,
      firstOfRun: isAnchor || !previous || !isClose(previous, message),
      lastOfRun: !next || next.id === unreadAnchorId || !isClose(message, next),
    });
  }
  return items;
}

interface LockedRun {
  start: number;
  count: number;
  isCollapsed: boolean;
}

function lockedRunAt(
  messages: MessageRecord[],
  start: number,
  revealedRuns: ReadonlySet<string>,
): LockedRun {
  let end = start;
  for (let next = messages[end]; next && isLocked(next); next = messages[end]) end++;
  const run = messages.slice(start, end);
  // Check all messages, because those that load above a revealed run become its first.
  const isRevealed = run.some(({ id }) => revealedRuns.has(id));
  return { start, count: run.length, isCollapsed: run.length > 1 && !isRevealed };
}

const isLocked = ({ messageType, revokedAt }: MessageRecord) =>
  messageType === 'unavailable' && !revokedAt;

const isClose = (first: MessageRecord, second: MessageRecord) =>
  first.senderUserId === second.senderUserId &&
  first.messageType !== 'system' &&
  second.messageType !== 'system' &&
  Math.abs(timeOf(second) - timeOf(first)) < RUN_GAP_MS;

const isSameDay = (first: MessageRecord, second: MessageRecord) =>
  momentOf(first).day === momentOf(second).day;

export const timeOf = (message: MessageRecord): number => momentOf(message).ms;

interface Moment {
  ms: number;
  /** Start of the day in this device's time zone, in milliseconds. */
  day: number;
}

// Parsed times, because parsing is most of the work and each new message computes all rows again.
const moments = new WeakMap<MessageRecord, Moment>();

function momentOf(message: MessageRecord): Moment {
  const known = moments.get(message);
  if (known) return known;
  const ms = toMillis(message.createdAt);
  const moment = { ms, day: new Date(ms).setHours(0, 0, 0, 0) };
  moments.set(message, moment);
  return moment;
}
