/*
 * Shows the message that is being replied to, with its sender in the title and a label made from
 * its type and content below.
 */
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { typeLabel } from '../messageLabels';
import { ComposerBar } from './ComposerBar';

interface ReplyBarProps {
  message: MessageRecord;
  /** Shown for a sender whose name is not known. */
  chatName: string;
  onCancel: () => void;
}

export function ReplyBar({ message, chatName, onCancel }: ReplyBarProps) {
  const t = useT();
  // `isOwn` is checked before any name. An empty `senderName` falls back to `chatName` too, not
  // only a missing one.
  const { isOwn, senderName, messageType, content } = message;
  return (
    <ComposerBar
      icon="reply"
      title={
        isOwn ? t('thread.replyingToYou') : t('thread.replyingTo', { name: senderName || chatName })
      }
      text={typeLabel(t, messageType, content).text}
      closeLabel={t('thread.cancelReply')}
      onClose={onCancel}
    />
  );
}
