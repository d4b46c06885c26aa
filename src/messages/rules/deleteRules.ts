/*
 * Decides whether a person may still delete an own message for everyone, by combining ownership,
 * message state and age.
 */
import type { MessageRecord } from '@/core/storage/messageRecord';
import { GROUP_EVENT, isDeleted, isUnsent } from '../format/messageFlags';
import { toMillis } from '../format/times';

/**
 * Inclusive: at 172,800,000 ms deletion is allowed, one millisecond later it is not.
 */
export const DELETE_FOR_EVERYONE_WINDOW_MS = 48 * 3_600_000;

export const canDeleteForEveryone = (
  message: MessageRecord,
  userId: string,
  now = Date.now(),
): boolean =>
  message.isOwn &&
  message.senderUserId === userId &&
  message.senderDeviceId !== GROUP_EVENT &&
  !isDeleted(message) &&
  !isUnsent(message) &&
  now - toMillis(message.createdAt) <= DELETE_FOR_EVERYONE_WINDOW_MS;
