import type { MessageRecord } from '@/core/storage/messageRecord';

/** Stands for the device of notices about a group: nobody has sent them, the backend has no row. */
export const GROUP_EVENT = 'group-event';

/** For everyone, or on this device only. */
export const isDeleted = (message: MessageRecord): boolean =>
  Boolean(message.revokedAt || message.deletedAt);

export const isUnsent = ({ status }: MessageRecord): boolean =>
  status === 'sending' || status === 'failed';
