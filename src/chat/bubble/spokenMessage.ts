/*
 * Builds the sentence that describes a whole bubble to a screen reader, using the same label
 * helpers as the visible bubble.
 */
import type { MessageRecord } from '@/core/storage/messageRecord';
import type { Translate } from '@/i18n/translate';
import { captionOf, revokedLabel, spokenTicks, typeLabel, unreadableLabel } from '../messageLabels';
import { clockTime } from '../timeTexts';

/** The text that screen readers read for a message: sender, content, time and status. */
export function spokenMessage(t: Translate, message: MessageRecord, status: string): string {
  const { isOwn, senderName, createdAt, editedAt } = message;
  // Parts that don't apply are false or empty and are filtered out before joining, so no stray
  // commas are read.
  return [
    isOwn ? t('common.you') : senderName || t('common.someone'),
    ...wordsOf(t, message),
    clockTime(createdAt),
    editedAt && t('messages.edited'),
    status === 'failed' && t('thread.notSent'),
    isOwn && spokenTicks(t, status),
  ]
    .filter(Boolean)
    .join(', ');
}

/**
 * Checks revoked before unavailable, as BubbleBody does, so a deleted message is announced as
 * deleted whatever its type, without its caption.
 */
function wordsOf(t: Translate, message: MessageRecord) {
  const { messageType, content, revokedAt, isOwn } = message;
  if (revokedAt) return [revokedLabel(t, isOwn).text];
  if (messageType === 'unavailable') return [unreadableLabel(t, content)];
  return [typeLabel(t, messageType, content).text, captionOf(message)];
}
