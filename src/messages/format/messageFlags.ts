import type { MessageRecord } from '@/core/storage/messageRecord';

/**
 * The sender device of notices about a group, which no device has sent and the server doesn't
 * store.
 */
export const GROUP_EVENT = 'group-event';

/** Deleted for everyone, or only on this device. */
export const isDeleted = (message: MessageRecord): boolean =>
  Boolean(message.revokedAt || message.deletedAt);

export const isUnsent = ({ status }: MessageRecord): boolean =>
  status === 'sending' || status === 'failed';
