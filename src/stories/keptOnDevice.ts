import type { SessionSnapshot } from '@/core/auth/session';
import { serverNow } from '@/core/serverClock';
import { forgetPlaintexts, RATCHET_TABLE } from '@/core/storage/sealedSessionStore';
import { readJson } from '@/messages/format/untrusted';
import { databaseOf } from '@/messages/stored/databaseOf';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { normalizePrivacy, type PrivacyChange, type StoryPrivacy } from './audience/audienceRules';
import type { SeenMarks } from './tray/trayRules';

/**
 * The stories that the person has seen, and their privacy settings. Kept after the app closes and
 * after signing out.
 */
export interface StoryMemory {
  seen: SeenMarks;
  /** Includes the unsaved changes. */
  privacy: StoryPrivacy;
  /** Changes that the backend has not confirmed yet, oldest first. */
  unsaved: PrivacyChange[];
}

/**
 * How long to keep the copies of this device's own stories that the backend doesn't list. A new
 * story is encrypted before it is listed.
 */
const POSTING_MS = 10 * 60_000;

const keyOf = (userId: string) => `halu-stories.${userId}`;

export async function readMemory(userId: string): Promise<StoryMemory> {
  const kept: Partial<StoryMemory> = Object(
    readJson((await keyValueStore.getItem(keyOf(userId))) ?? ''),
  );
  const { seen = {}, privacy, unsaved = [] } = kept;
  return { seen, privacy: normalizePrivacy(privacy), unsaved };
}

export const writeMemory = (userId: string, { seen, privacy, unsaved }: StoryMemory) =>
  keyValueStore.setItem(keyOf(userId), JSON.stringify({ seen, privacy, unsaved }));

/**
 * Deletes the copies of stories that are gone. The session engine keeps an encrypted copy of
 * everything that it has read or written, because a key slot can be decrypted only once.
 */
export async function forgetPayloads(session: SessionSnapshot, storyIds: string[]): Promise<void> {
  await forgetPlaintexts(await databaseOf(session), storyIds);
}

/**
 * Deletes the copies of all stories that are not live. Some may have ended while the app was closed
 * or offline.
 */
export async function forgetOtherPayloads(
  session: SessionSnapshot,
  liveIds: string[],
): Promise<void> {
  const database = await databaseOf(session);
  await database.run(
    `DELETE FROM ${RATCHET_TABLE}
    WHERE ns = 'pt' AND k GLOB 'story:*' AND ref NOT IN (SELECT value FROM json_each(?))
      AND NOT (k GLOB ? AND created > ?)`,
    [JSON.stringify(liveIds), `*|${session.deviceId}`, serverNow() - POSTING_MS],
  );
}
