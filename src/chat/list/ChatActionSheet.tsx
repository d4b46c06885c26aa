import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { conversationTitle } from '@/messages/list/conversationRules';
import { ActionSheet } from '@/ui/ActionSheet';
import { chatActionOptions } from './chatActions';

interface ChatActionSheetProps {
  /** Null while the sheet is closed. */
  conversation: ConversationRecord | null;
  onClose: () => void;
}

export function ChatActionSheet({ conversation, onClose }: ChatActionSheetProps) {
  const t = useT();
  const marks = useChatPrefsStore();
  return (
    <ActionSheet
      visible={conversation !== null}
      title={conversation ? conversationTitle(conversation) : ''}
      options={conversation ? chatActionOptions(t, conversation, marks) : []}
      onClose={onClose}
    />
  );
}
