import { serverNow } from '@/core/serverClock';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import type { IconName } from '@/ui/icons/Icon';
import { isMutedUntil } from '../muteRules';
import { useMuteStore } from '../muteStore';

export interface ChatMark {
  icon: IconName;
  label: string;
  /** Whether the icon is highlighted, because the person wants to find the chat again. */
  standsOut: boolean;
}

/** The small icons beside the name of a chat, with their labels. */
export function useChatMarks({ id, pinnedAt, mutedUntil }: ConversationRecord): ChatMark[] {
  const t = useT();
  const isFavorite = useChatPrefsStore(({ favorites }) => Boolean(favorites[id]));
  // Checked inside the selector, which runs at every render, because a mute ends by itself.
  const isMuted = useMuteStore(({ mutes }) => isMutedUntil(mutes[id] ?? mutedUntil, serverNow()));

  const marks: ChatMark[] = [];
  if (isFavorite) marks.push({ icon: 'star', label: t('chats.favorite'), standsOut: true });
  if (isMuted) marks.push({ icon: 'bellOff', label: t('mute.muted'), standsOut: false });
  if (pinnedAt) marks.push({ icon: 'pin', label: t('chats.pinned'), standsOut: true });
  return marks;
}
