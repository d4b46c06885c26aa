import { isTextLike, isThread, type SpaceChannel } from './channel';
import type { NotificationSetting, ReadState } from './message';

export interface UnreadSummary {
  /** A mention in a thread counts for its channel, too, where people look for it. */
  byChannel: Record<string, { unread: boolean; mentions: number }>;
  /** Whether the space as a whole shows an unread mark. */
  unread: boolean;
  /** Includes mentions in muted channels. */
  mentions: number;
}

export const isMuted = (setting: NotificationSetting | undefined, now: number): boolean =>
  setting?.level === 'nothing' || Date.parse(setting?.mutedUntil ?? '') > now;

/** `settings` are those of the one space that `channels` belong to. */
export function unreadSummary(
  channels: SpaceChannel[],
  readStates: Record<string, ReadState>,
  settings: NotificationSetting[],
  now: number,
): UnreadSummary {
  const ofSpace = settings.find(({ channelId }) => !channelId);
  const summary: UnreadSummary = { byChannel: {}, unread: false, mentions: 0 };
  const mentionsIn = (id: string) => readStates[id]?.mentionCount ?? 0;
  const mentionsBelow: Record<string, number> = {};
  for (const { id, type, parentId } of channels)
    if (parentId && isThread(type))
      mentionsBelow[parentId] = (mentionsBelow[parentId] ?? 0) + mentionsIn(id);

  for (const { id, type, lastMessageId } of channels) {
    if (!isTextLike(type)) continue;
    const read = readStates[id];
    const setting = settings.find(({ channelId }) => channelId === id);
    const hasNew = Boolean(lastMessageId && read && read.lastReadMessageId !== lastMessageId);
    const unread = hasNew && !isMuted(setting, now);
    summary.byChannel[id] = { unread, mentions: mentionsIn(id) + (mentionsBelow[id] ?? 0) };
    summary.mentions += mentionsIn(id);
    summary.unread ||=
      unread && !isThread(type) && (setting?.level ?? ofSpace?.level) !== 'mentions';
  }
  return { ...summary, unread: summary.unread && !isMuted(ofSpace, now) };
}
