import { isTextLike, isThread, type SpaceChannel } from './channel';
import type { NotificationSetting, ReadState } from './message';

export interface UnreadSummary {
  byChannel: Record<string, { unread: boolean; mentions: number }>;
  /** The space as a whole shows a mark. */
  unread: boolean;
  /** Muting hides none of them. */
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
  for (const { id, type, lastMessageId } of channels) {
    if (!isTextLike(type)) continue;
    const read = readStates[id];
    const setting = settings.find(({ channelId }) => channelId === id);
    const hasNew = Boolean(lastMessageId && read && read.lastReadMessageId !== lastMessageId);
    const unread = hasNew && !isMuted(setting, now);
    const mentions = read?.mentionCount ?? 0;
    summary.byChannel[id] = { unread, mentions };
    summary.mentions += mentions;
    summary.unread ||=
      unread && !isThread(type) && (setting?.level ?? ofSpace?.level) !== 'mentions';
  }
  return { ...summary, unread: summary.unread && !isMuted(ofSpace, now) };
}
