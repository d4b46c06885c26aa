import type { MemberMarks } from '@/core/storage/conversationRecord';
import type { MessageRecord, MessageStatus } from '@/core/storage/messageRecord';

/** How far an own message has come with all the others. */
export function computeStatus(
  message: MessageRecord,
  members: MemberMarks[],
  ownUserId: string,
): MessageStatus {
  const { isOwn, status, createdAt } = message;
  const others = members.filter(({ id }) => id !== ownUserId);
  if (!isOwn || status === 'sending' || status === 'failed' || others.length === 0) return status;
  // Compared as texts: the server counts in microseconds.
  const reached = (mark: string | null) => mark !== null && mark >= createdAt;
  if (others.every(({ lastReadAt }) => reached(lastReadAt))) return 'read';
  return others.every(({ lastDeliveredAt }) => reached(lastDeliveredAt)) ? 'delivered' : 'sent';
}
