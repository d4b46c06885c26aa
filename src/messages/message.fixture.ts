/*
 * Provides message records with fixed values, so that a test names just the fields it is about and
 * computes times relative to one moment.
 */
import type { MessageRecord } from '@/core/storage/messageRecord';

export const SENT = Date.parse('2026-03-01T10:00:00Z');

/** The ISO time that many milliseconds after `SENT`. */
export const after = (ms: number): string => new Date(SENT + ms).toISOString();

/** An own text, sent at `SENT`. */
export const messageWith = (changes: Partial<MessageRecord> = {}): MessageRecord => ({
  id: 'message',
  conversationId: 'chat',
  senderDeviceId: 'phone',
  senderUserId: 'asha',
  content: 'hello',
  messageType: 'text',
  replyToMessageId: null,
  replyPreview: null,
  reactions: [],
  status: 'sent',
  isOwn: true,
  createdAt: after(0),
  expiresAt: null,
  deletedAt: null,
  editedAt: null,
  revokedAt: null,
  ...changes,
});

/**
 * The ids belong to no stored attachment, which the forwarding test uses to make one message fail.
 */
export const photoMedia = {
  mediaId: 'media',
  objectId: 'object',
  key: 'key',
  nonce: 'nonce',
  hash: 'hash',
  mimeType: 'image/jpeg',
  size: 7,
};
