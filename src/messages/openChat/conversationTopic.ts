import { LiveTopic } from '@/core/liveTopic';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { type Fields, isObject } from '../format/untrusted';

export interface Receipt {
  userId: string;
  kind: 'delivered' | 'read';
  at: string;
}

interface Listeners {
  /** Each time the line is there again: what was told meanwhile is not repeated. */
  onJoin(): void;
  onMembersChanged(): void;
  onReceipt(receipt: Receipt): void;
  onTyping(userId: string, typing: boolean): void;
}

/**
 * What members tell each other while they have the conversation open. Each of them could send any
 * of these events, so nothing is stored because of them: new messages come by the inbox, and what
 * receipts say is corrected when the conversation is loaded.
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

/** The ticks on messages follow from it. */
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
