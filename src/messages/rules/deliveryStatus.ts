import type { MemberMarks } from '@/core/storage/conversationRecord';
import type { MessageRecord, MessageStatus } from '@/core/storage/messageRecord';

/** The status that an own message has reached with all other members. */
export function computeStatus(
  message: MessageRecord,
  members: MemberMarks[],
  ownUserId: string,
): MessageStatus {
  const { isOwn, status, createdAt } = message;
  const others = members.filter(({ id }) => id !== ownUserId);
  if (!isOwn || status === 'sending' || status === 'failed' || others.length === 0) return status;
  // Compared as texts, because the server's times have microseconds.
  const reached = (mark: string | null) => mark !== null && mark >= createdAt;
  if (others.every(({ lastReadAt }) => reached(lastReadAt))) return 'read';
  return others.every(({ lastDeliveredAt }) => reached(lastDeliveredAt)) ? 'delivered' : 'sent';
}
