import { t } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { confirmAction } from '@/ui/dialogs';

/** Asks for confirmation, then removes a chat's messages from this device. */
export function askToClear(conversationId: string): void {
  confirmAction({
    title: t('thread.clearTitle'),
    message: t('thread.clearBody'),
    confirmLabel: t('thread.clearConfirm'),
    destructive: true,
    onConfirm: () => useMessagesStore.getState().clearLocalHistory(conversationId),
  });
}
