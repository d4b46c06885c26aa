/*
 * Offers to send a failed message again or to delete it on this device. Both rows close the sheet
 * first and then act on the message.
 */
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { Sheet } from '@/ui/Sheet';
import { SheetRow } from '@/ui/SheetRow';
import { askToDelete } from './messageCommands';

interface RetrySheetProps {
  /** The message that could not be sent, or null while the sheet is closed. */
  message: MessageRecord | null;
  /**
   * Called when the sheet is dismissed and also before either action runs.
   */
  onClose: () => void;
}

export function RetrySheet({ message, onClose }: RetrySheetProps) {
  const t = useT();
  const retry = useMessagesStore((state) => state.retry);

  // `message` comes from the render in which the row was pressed, so it is still there after
  // `onClose` has made the parent clear it. The null check is needed because the rows are created
  // while the sheet is closed, too.
  const closing = (action: (message: MessageRecord) => void) => () => {
    onClose();
    if (message) action(message);
  };

  return (
    <Sheet visible={message !== null} title={t('thread.retryTitle')} onClose={onClose}>
      <SheetRow icon="send" label={t('common.retry')} tone="brass" onPress={closing(retry)} />
      <SheetRow
        icon="trash"
        label={t('common.delete')}
        tone="ember"
        onPress={closing((failed) => askToDelete(failed, false))}
      />
    </Sheet>
  );
}
