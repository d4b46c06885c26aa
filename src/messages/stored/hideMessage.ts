import type { SessionSnapshot } from '@/core/auth/session';
import { databaseService } from '@/core/storage/databaseService';
import { readMessage } from '@/core/storage/messageRows';
import { mediaRepository } from '@/media/mediaRepository';
import { databaseOf } from './databaseOf';

/** Deletes a message and its file on this device only. Throws if the message is still there. */
export async function hideMessageLocally(session: SessionSnapshot, id: string): Promise<void> {
  const database = await databaseOf(session);
  const message = await readMessage(database, id);
  await databaseService.markMessageDeleted(id);
  const left = await readMessage(database, id);
  if (left && !left.deletedAt) throw new Error('Something went wrong');
  await mediaRepository.evict(message?.media);
}
