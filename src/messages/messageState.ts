import type { MessageRecord } from '@/core/storage/messageRecord';

/** For everyone, or on this device only. */
export const isDeleted = (message: MessageRecord): boolean =>
  Boolean(message.revokedAt || message.deletedAt);

export const isUnsent = ({ status }: MessageRecord): boolean =>
  status === 'sending' || status === 'failed';
