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
  /** For what the person wants to find again. */
  standsOut: boolean;
}

/** What the small icons beside the name of a chat tell. */
export function useChatMarks({ id, pinnedAt, mutedUntil }: ConversationRecord): ChatMark[] {
  const t = useT();
  const isFavorite = useChatPrefsStore(({ favorites }) => Boolean(favorites[id]));
  // Asked inside the selector, which runs at every drawing: a mute ends by itself.
  const isMuted = useMuteStore(({ mutes }) => isMutedUntil(mutes[id] ?? mutedUntil, serverNow()));

  const marks: ChatMark[] = [];
  if (isFavorite) marks.push({ icon: 'star', label: t('chats.favorite'), standsOut: true });
  if (isMuted) marks.push({ icon: 'bellOff', label: t('mute.muted'), standsOut: false });
  if (pinnedAt) marks.push({ icon: 'pin', label: t('chats.pinned'), standsOut: true });
  return marks;
}
