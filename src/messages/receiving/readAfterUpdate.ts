import { isSignedIn, type SessionSnapshot } from '@/core/auth/session';
import type { AccountDatabase } from '@/core/storage/accountDatabase';
import { parsePayload, serverTypeFor } from '../format/payload';
import {
  findUntriedPayloads,
  notePayloadTried,
  readNewerPayload,
  removeNewerPayload,
} from '../stored/newerPayloads';
import { type ApplyResult, type Receiving, receive, storeRows } from './storeRows';

/**
 * Stores the messages and changes of messages that older versions of the app couldn't read and this
 * one can. Calls `tell` for each. A payload that fails is retried at the next start.
 */
export async function readAfterUpdate(
  session: SessionSnapshot,
  database: AccountDatabase,
  tell: (conversationId: string, results: ApplyResult[]) => void,
): Promise<void> {
  for (const id of await findUntriedPayloads(database)) {
    if (!isSignedIn(session.userId)) return;
    try {
      const stored = await receive(session, database, new Map(), (receiving) =>
        readAgain(receiving, id),
      );
      if (stored) tell(stored.conversationId, stored.results);
    } catch (error) {
      console.warn('[MessageRepository] could not store a message after the update:', error);
    }
  }
}

async function readAgain({ connection, ...receiving }: Receiving, id: string) {
  // It may have been deleted since the ids were read.
  const kept = await readNewerPayload(connection, id);
  if (!kept) return null;
  const payload = parsePayload(kept.payload);
  if (!payload || serverTypeFor(payload) !== kept.message_type) {
    await notePayloadTried(connection, id);
    return null;
  }
  await removeNewerPayload(connection, id);
  const names = new Map([[kept.sender_user_id, kept.sender_name ?? '']]);
  const row = { ...kept, ciphertext: '', media_id: null, deleted_at: null };
  const results = await storeRows({ ...receiving, connection, names }, [{ row, payload }]);
  return { conversationId: kept.conversation_id, results };
}
