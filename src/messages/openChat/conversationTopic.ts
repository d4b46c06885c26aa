import { LiveTopic } from '@/core/liveTopic';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { type Fields, isObject } from '../format/untrusted';

export interface Receipt {
  userId: string;
  kind: 'delivered' | 'read';
  at: string;
}

interface Listeners {
  /** Called after every join and reconnect. Events sent while offline are not repeated. */
  onJoin(): void;
  onMembersChanged(): void;
  onReceipt(receipt: Receipt): void;
  onTyping(userId: string, typing: boolean): void;
}

/**
 * Events between members who have the conversation open. Any member could fake them, so nothing is
 * stored because of them. New messages arrive through the inbox, and receipts are corrected when
 * the conversation is loaded.
 */
export const joinConversationTopic = (conversationId: string, listeners: Listeners): LiveTopic =>
  new LiveTopic(`conversation:${conversationId}`, {
    onJoin: listeners.onJoin,
    onLost: (reason) => console.warn('[Realtime] conversation channel error', reason),
    listen: (channel) =>
      channel
        .on('broadcast', { event: 'members.changed' }, listeners.onMembersChanged)
        .on('broadcast', { event: 'receipt' }, ({ payload }) => {
          const { user_id: userId, kind, at } = fieldsOf(payload);
          if (typeof userId === 'string' && typeof at === 'string')
            listeners.onReceipt({ userId, kind: kind === 'read' ? kind : 'delivered', at });
        })
        .on('broadcast', { event: 'typing' }, ({ payload }) => {
          const { userId, typing } = fieldsOf(payload);
          if (typeof userId === 'string') listeners.onTyping(userId, typing === true);
        }),
  });

/** Updates how far a member has received and read messages. The ticks on messages depend on it. */
export const withReceipt = (
  conversation: ConversationRecord,
  { userId, kind, at }: Receipt,
): ConversationRecord => ({
  ...conversation,
  members: conversation.members.map((member) => {
    if (member.id !== userId) return member;
    const { lastDeliveredAt, lastReadAt } = member;
    return {
      ...member,
      lastDeliveredAt: later(lastDeliveredAt, at),
      lastReadAt: kind === 'read' ? later(lastReadAt, at) : lastReadAt,
    };
  }),
});

const later = (known: string | null, at: string) => (known && known > at ? known : at);

const fieldsOf = (payload: unknown): Fields => (isObject(payload) ? payload : {});
