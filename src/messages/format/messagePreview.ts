import type { MessageRecord, MessageType } from '@/core/storage/messageRecord';
import { isDeleted } from './messageFlags';
import { withSymbol } from './previewSymbols';

const REVOKED_OWN = '🚫 You deleted this message';
const REVOKED = '🚫 This message was deleted';

/** The text of a message in the chat list, without its sender. */
export function previewBody(message: MessageRecord): string {
  if (!message.revokedAt) return messagePreview(message.messageType, message.content);
  return message.isOwn ? REVOKED_OWN : REVOKED;
}

/** Whether `previewBody` made this text for a deleted message. */
export const isRevokedBody = (body: string): boolean => body === REVOKED_OWN || body === REVOKED;

/** The text of a message in the chat list. In groups, it starts with the sender's name. */
export function previewLine(message: MessageRecord, isGroup: boolean): string {
  const body = previewBody(message);
  if (!isGroup || message.messageType === 'system' || message.revokedAt) return body;
  return `${message.isOwn ? 'You' : message.senderName || 'Someone'}: ${body}`;
}

/** The text that a reply quotes. Null for a deleted message. */
export const quoteOf = (message: MessageRecord): string | null =>
  isDeleted(message) ? null : messagePreview(message.messageType, message.content);

export function messagePreview(type: MessageType, content: string | undefined): string {
  switch (type) {
    case 'image':
      return withSymbol(type, content || 'Photo');
    case 'video':
      return withSymbol(type, content || 'Video');
    case 'voice':
      return withSymbol(type, 'Voice message');
    case 'document':
      return withSymbol(type, content || 'Document');
    case 'unavailable':
      return withSymbol(type, 'Encrypted message');
    default:
      return content ?? '';
  }
}
