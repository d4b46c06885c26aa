import type { Row } from '@schema';
import type { SessionSnapshot } from '@/core/auth/session';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { DecryptionError, NotAddressedToDeviceError } from '@/core/crypto/decryptionErrors';
import { keyDirectory } from '@/core/crypto/keyDirectory';
import { serializeEnvelope } from '@/core/crypto/messageEnvelope';
import type { DeviceKey } from '@/core/storage/deviceKey';
import { waitForTurn } from '@/messages/receiving/messageReceiver';
import { assembleStoryEnvelope, storyContext } from './storyEnvelope';
import { mediaPathOf, parseStoryPayload, type StoryPayload, serverStoryType } from './storyPayload';
import type { StoryRecord } from './storyRecord';

/**
 * An encrypted story from the backend, with this person's key slots unless the story is their own.
 */
export interface SealedStory extends Row<'stories'> {
  authorName: string;
  keySlots?: unknown;
}

/**
 * Decrypts stories, which must be in the order in which they were posted. An unreadable story gets
 * an `error` and doesn't stop the others.
 */
export async function openStories(
  session: SessionSnapshot,
  rows: SealedStory[],
): Promise<StoryRecord[]> {
  if (rows.length === 0) return [];
  const [keys] = await Promise.all([
    keyDirectory.getKeys(rows.map((row) => row.author_device_id)),
    // An author's messages and stories share one key chain. Wait until earlier messages are read,
    // because reading ahead would drop their keys.
    waitForTurn(session),
  ]);
  const stories: StoryRecord[] = [];
  for (const row of rows) {
    const content = await decrypt(session, row, keys.get(row.author_device_id)).then(
      (payload) => ({ payload }),
      (error) => ({ payload: null, error: reasonFor(error) }),
    );
    stories.push({
      id: row.id,
      authorId: row.author_id,
      authorName: row.authorName,
      authorDeviceId: row.author_device_id,
      createdAt: row.created_at,
      expiresAt: row.expires_at,
      isOwn: row.author_id === session.userId,
      allowReplies: row.allow_replies,
      ...content,
    });
  }
  return stories;
}

async function decrypt(
  { userId, deviceId }: SessionSnapshot,
  row: SealedStory,
  author: DeviceKey | undefined,
): Promise<StoryPayload> {
  if (author?.userId !== row.author_id) throw new DecryptionError('Unknown author device');
  if (row.author_id !== userId && row.keySlots === undefined) throw new NotAddressedToDeviceError();
  const plaintext = await cryptoManager.decryptMessage(
    userId,
    deviceId,
    serializeEnvelope(assembleStoryEnvelope(row.ciphertext, row.keySlots)),
    storyContext(row.author_id, row.id, row.author_device_id),
    author.publicKey,
    // Every load retries unreadable stories. This must not end the session, which the chats use,
    // too.
    { retry: true },
  );
  const payload = parseStoryPayload(plaintext);
  if (!payload) throw new DecryptionError('Unreadable story');
  if (serverStoryType(payload) !== row.story_type) throw new DecryptionError('Story type mismatch');
  if (mediaPathOf(payload) !== row.media_path) throw new DecryptionError('Media mismatch');
  return payload;
}

const reasonFor = (error: unknown): StoryRecord['error'] =>
  error instanceof NotAddressedToDeviceError
    ? 'This story was shared before this device was linked.'
    : "This story couldn't be decrypted.";
