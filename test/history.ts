/*
 * Gives a phone a long history without sending anything: the records are made up and saved
 * directly in its local database. The other helpers read that database with plain SQL, to check
 * what is stored.
 */
import { randomUUID } from 'node:crypto';
import type { MessageRecord } from '@/core/storage/messageRecord';
import type { Person } from './person.ts';

/**
 * There are 17 words, and a text takes eight of them from position 0 to 8, so none is cut short.
 * Message 10 starts at position 1: "old 10 are late the train …".
 */
const WORDS = 'we are late the train stands before the bridge नमस्ते कल मिलते हैं see you at nine'.split(
  ' ',
);
/**
 * Messages are one second apart, so their order is clear: index 60 was created at 00:01:00.
 */
const BEGINNING = Date.parse('2025-01-01T00:00:00Z');

/** Returns old messages, "old 0 …" and so on, that were read and that the backend doesn't know. */
export function oldMessages(conversationId: string, count: number): MessageRecord[] {
  const [senderDeviceId, senderUserId] = [randomUUID(), randomUUID()];
  return Array.from({ length: count }, (_, index) => ({
    id: randomUUID(),
    conversationId,
    senderDeviceId,
    senderUserId,
    senderName: 'You',
    content: `old ${index} ${WORDS.slice(index % 9, (index % 9) + 8).join(' ')}`,
    messageType: 'text',
    replyToMessageId: null,
    replyPreview: null,
    reactions: [],
    status: 'sent',
    isOwn: true,
    createdAt: new Date(BEGINNING + index * 1000).toISOString(),
    expiresAt: null,
    deletedAt: null,
    editedAt: null,
    revokedAt: null,
  }));
}

export const remembers = ({ phone }: Person, chat: string, count: number): Promise<void> =>
  phone.app.databaseService.saveMessages(oldMessages(chat, count));

export const storedOn = <Row = Record<string, unknown>>({ phone }: Person, sql: string) =>
  phone.app.databaseService.withConnection((database) => database.all<Row>(sql));

export const countMessages = async (person: Person): Promise<number> =>
  (await storedOn(person, 'SELECT 1 FROM messages')).length;
