/*
 * Shows which message is being edited, using the shared bar, whose close button and back key both
 * end in `onCancel`.
 */
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { ComposerBar } from './ComposerBar';

interface EditBannerProps {
  message: MessageRecord;
  onCancel: () => void;
}

export function EditBanner({ message, onCancel }: EditBannerProps) {
  const t = useT();
  // An image without a caption shows a prompt to add one. A text message without content gives '',
  // and the bar then leaves that line out.
  const { content, messageType } = message;
  return (
    <ComposerBar
      icon="edit"
      title={t('messages.editing')}
      text={content || (messageType === 'text' ? '' : t('messages.addCaption'))}
      closeLabel={t('messages.cancelEdit')}
      onClose={onCancel}
    />
  );
}
