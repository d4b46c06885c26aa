import type { ConversationRecord } from '@/core/storage/conversationRecord';
import type { Translate } from '@/i18n/translate';
import type { PresenceInfo } from '@/messages/presence/usePresence';
import { lastSeenText, listTime } from '../timeTexts';

/**
 * The line below the name of a chat. Shows who is typing, or otherwise who is online.
 *
 * @param isShort shortens when somebody was last seen, for a line with little room
 */
export function statusText(
  t: Translate,
  { conversationType, members }: ConversationRecord,
  typists: string[],
  { online, lastSeenAt }: PresenceInfo,
  now = Date.now(),
  isShort = false,
): string {
  const isGroup = conversationType === 'group';
  const [name = '', ...others] = typists.map((typist) => typist.replace(/ .*/s, ''));
  if (others.length > 0) return t('thread.typingMany', { names: [name, ...others].join(', ') });
  if (name) return isGroup ? t('thread.typingOne', { name }) : t('thread.typing');
  if (isGroup) return t('thread.members', { count: members.length });
  if (online) return t('presence.online');
  const lastSeen = lastSeenText(t, lastSeenAt, now);
  if (!lastSeenAt || !lastSeen) return t('thread.encryptedTapVerify');
  if (!isShort) return lastSeen;
  const time = listTime(t, lastSeenAt, now);
  // "Yesterday" is the only word that has no capital letter inside a text.
  return t('presence.short', { time: time === t('time.yesterday') ? time.toLowerCase() : time });
}
