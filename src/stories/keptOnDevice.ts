import type { SessionSnapshot } from '@/core/auth/session';
import { serverNow } from '@/core/serverClock';
import { forgetPlaintexts, RATCHET_TABLE } from '@/core/storage/sealedSessionStore';
import { readJson } from '@/messages/format/untrusted';
import { databaseOf } from '@/messages/stored/databaseOf';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { normalizePrivacy, type PrivacyChange, type StoryPrivacy } from './audience/audienceRules';
import type { SeenMarks } from './tray/trayRules';

/** What the person has seen and chosen. It outlives the app and the sign-in. */
export interface StoryMemory {
  seen: SeenMarks;
  /** With the unsaved changes in it. */
  privacy: StoryPrivacy;
  /** What the backend has not confirmed yet, oldest first. */
  unsaved: PrivacyChange[];
}

/** A story of this device is sealed before the backend lists it. */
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
 * A key slot opens only once, so the session engine keeps a sealed copy of what it has read or
 * written. This deletes those of stories that are gone.
 */
export async function forgetPayloads(session: SessionSnapshot, storyIds: string[]): Promise<void> {
  await forgetPlaintexts(await databaseOf(session), storyIds);
}

/** The same for what has gone while nobody listened. */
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
