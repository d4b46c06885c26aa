import type { Row } from '@schema';
import { byName } from '@/contacts/people';
import { allRows, MAX_ROWS } from '@/core/allRows';
import { isSignedIn, type SessionSnapshot } from '@/core/auth/session';
import { callProcedure, supabase } from '@/core/backend';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { keyDirectory } from '@/core/crypto/keyDirectory';
import { parseAnyEnvelope } from '@/core/crypto/messageEnvelope';
import { serverNow } from '@/core/serverClock';
import { slices } from '@/core/slices';
import { tx } from '@/i18n/phrases';
import { compareDesc } from '@/messages/format/times';
import { normalizePrivacy, type StoryPrivacy } from './audience/audienceRules';
import { openStories, type SealedStory } from './openStories';
import { type OnStage, payloadOf, type StoryDraft } from './storyDraft';
import { splitStoryEnvelope, storyContext } from './storyEnvelope';
import { expiresAtFor } from './storyLifetime';
import { mediaPathOf, serverStoryType } from './storyPayload';
import type { StoryRecord } from './storyRecord';

export interface StoryAudienceMember {
  userId: string;
  displayName: string;
}

export interface StoryViewEntry extends StoryAudienceMember {
  viewedAt: string;
}

export class StoryServerOutdatedError extends Error {
  override name = 'StoryServerOutdatedError';

  constructor() {
    super('This needs the latest Halu server update. Please try again later.');
  }
}

/** Limits the length of a request's URL, which contains the ids. */
const IDS_AT_ONCE = 100;

export class StoryRepository {
  /**
   * Loads the live stories, oldest first. Stories in `known` that are readable are neither fetched
   * nor decrypted again.
   */
  async fetchLive(session: SessionSnapshot, known: StoryRecord[]): Promise<StoryRecord[]> {
    const live = await listLive();
    const byId = new Map(known.filter(({ payload }) => payload).map((story) => [story.id, story]));
    const newIds = live.map(({ id }) => id).filter((id) => !byId.has(id));
    const sealed = await Promise.all(
      slices(newIds, IDS_AT_ONCE).map((ids) => fetchSealed(session, ids)),
    );
    requireSignedIn(session);
    for (const story of await openStories(session, sealed.flat())) byId.set(story.id, story);
    return live.flatMap(({ id, allow_replies: allowReplies }) => {
      const story = byId.get(id);
      if (!story) return [];
      return story.allowReplies === allowReplies ? story : { ...story, allowReplies };
    });
  }

  /** Also returns the number of people who got the story. */
  async post(
    session: SessionSnapshot,
    id: string,
    draft: StoryDraft,
    recipientUserIds: string[],
    onStage?: OnStage,
  ): Promise<{ story: StoryRecord; recipients: number }> {
    const { userId, deviceId } = session;
    const payload = await payloadOf(draft, id, onStage);

    onStage?.('encrypting');
    const devices = await keyDirectory.getStoryRecipients(userId, recipientUserIds);
    const context = storyContext(userId, id, deviceId);
    const sealed = await cryptoManager.encryptMessage(
      userId,
      JSON.stringify(payload),
      context,
      devices,
    );
    const split = splitStoryEnvelope(parseAnyEnvelope(sealed), devices, userId);

    onStage?.('sending');
    requireSignedIn(session);
    const recipients = await callProcedure('post_story', {
      p_story_id: id,
      p_device_id: deviceId,
      p_story_type: serverStoryType(payload),
      p_ciphertext: split.storyCiphertext,
      p_media_path: mediaPathOf(payload),
      p_recipients: Object.entries(split.recipientSlots).map(([user_id, key_slots]) => ({
        user_id,
        key_slots,
      })),
    });
    const now = serverNow();
    const story: StoryRecord = {
      id,
      authorId: userId,
      authorName: session.displayName,
      authorDeviceId: deviceId,
      createdAt: new Date(now).toISOString(),
      expiresAt: expiresAtFor(now),
      isOwn: true,
      payload,
      allowReplies: true,
    };
    return { story, recipients };
  }

  async exists(storyId: string): Promise<boolean> {
    const { data } = await supabase.from('stories').select('id').eq('id', storyId).throwOnError();
    return data.length > 0;
  }

  /**
   * Returns those of the given people whom a story can reach. For example, bots and people who have
   * never opened the chat are left out.
   */
  async reachable(userIds: string[]): Promise<Set<string>> {
    const devices = await callProcedure('get_story_audience_devices', { p_user_ids: userIds });
    return new Set(devices.map((device) => device.user_id));
  }

  /** Returns the people who got one of the person's own stories, sorted by name. */
  async audience(storyId: string): Promise<StoryAudienceMember[]> {
    const rows = await allRows((from, to) =>
      supabase
        .from('story_recipients')
        .select('recipient_id, profiles(display_name, username)')
        .eq('story_id', storyId)
        .order('recipient_id')
        .range(from, to)
        .throwOnError(),
    );
    return rows
      .map((row) => ({
        userId: row.recipient_id,
        displayName: nameOf(row.profiles) || tx('Halu user'),
      }))
      .sort(byName);
  }

  /** Returns the number of people who have lost the story. */
  async hideFrom(storyId: string, userIds: string[]): Promise<number> {
    if (userIds.length === 0) return 0;
    const parameters = { p_story_id: storyId, p_user_ids: userIds };
    return callProcedure('hide_story_from', parameters).catch(blameOldServer);
  }

  async setReplies(storyId: string, allow: boolean): Promise<void> {
    const parameters = { p_story_id: storyId, p_allow: allow };
    await callProcedure('set_story_replies', parameters).catch(blameOldServer);
  }

  async delete(storyId: string): Promise<void> {
    await callProcedure('delete_story', { p_story_id: storyId });
  }

  /** Never throws. */
  async markViewed(storyId: string): Promise<void> {
    await callProcedure('mark_story_viewed', { p_story_id: storyId }).catch((error) =>
      console.warn('[stories] view receipt failed:', error.message),
    );
  }

  /**
   * Counts the views of the person's own stories, by story id. Stories without views are missing.
   */
  viewCounts(): Promise<Record<string, number>> {
    return callProcedure('count_story_views');
  }

  /**
   * Returns the views of one of the person's own stories, newest first. Unknown names are empty.
   */
  async viewers(storyId: string): Promise<StoryViewEntry[]> {
    // Ask for the oldest first, so that new views don't shift the pages.
    const rows = await allRows((from, to) =>
      supabase
        .from('story_views')
        .select('viewer_id, viewed_at, profiles(display_name, username)')
        .eq('story_id', storyId)
        .order('viewed_at')
        .order('viewer_id')
        .range(from, to)
        .throwOnError(),
    );
    return rows.reverse().map((row) => ({
      userId: row.viewer_id,
      displayName: nameOf(row.profiles),
      viewedAt: row.viewed_at,
    }));
  }

  /** Returns the default settings if the account has not changed any. */
  async loadPrivacy(): Promise<StoryPrivacy> {
    const { data } = await supabase
      .from('story_privacy')
      .select('audience, except_user_ids, only_user_ids, muted_user_ids')
      .maybeSingle()
      // Don't retry, because the person is waiting and should be told at once if they are offline.
      .retry(false)
      .throwOnError();
    return normalizePrivacy(data);
  }

  async savePrivacy(userId: string, privacy: StoryPrivacy): Promise<void> {
    await supabase
      .from('story_privacy')
      .upsert({
        user_id: userId,
        audience: privacy.audience,
        except_user_ids: privacy.exceptUserIds,
        only_user_ids: privacy.onlyUserIds,
        muted_user_ids: privacy.mutedUserIds,
      })
      .throwOnError();
  }
}

export const storyRepository = new StoryRepository();

/**
 * Returns all live stories. If one were missing, this device would delete its copy of the content,
 * and it can't decrypt the story a second time. Pages go by id, because a story that expires
 * between two requests would shift numbered pages.
 */
async function listLive() {
  const rows: Pick<Row<'stories'>, 'id' | 'created_at' | 'allow_replies'>[] = [];
  for (let asked = 0; rows.length === asked; asked += MAX_ROWS) {
    const all = supabase.from('stories').select('id, created_at, allow_replies');
    const last = rows.at(-1);
    const rest = last ? all.gt('id', last.id) : all;
    rows.push(...(await rest.order('id').limit(MAX_ROWS).throwOnError()).data);
  }
  return rows.sort((one, other) => compareDesc(other.created_at, one.created_at));
}

async function fetchSealed({ userId }: SessionSnapshot, ids: string[]): Promise<SealedStory[]> {
  const [{ data: rows }, { data: slots }] = await Promise.all([
    supabase
      .from('stories')
      .select('*, author:profiles!stories_author_id_fkey(display_name, username)')
      .in('id', ids)
      .order('created_at')
      .throwOnError(),
    supabase
      .from('story_recipients')
      .select('story_id, key_slots')
      .eq('recipient_id', userId)
      .in('story_id', ids)
      .throwOnError(),
  ]);
  const slotsByStory = new Map(slots.map((row) => [row.story_id, row.key_slots]));
  return rows.map(({ author, ...row }) => ({
    ...row,
    authorName: nameOf(author),
    keySlots: slotsByStory.get(row.id),
  }));
}

/**
 * Throws if the person has signed out, so that work for one account doesn't continue under the
 * next.
 */
function requireSignedIn({ userId }: SessionSnapshot): void {
  if (!isSignedIn(userId)) throw new Error('Not signed in');
}

const nameOf = (profile: { display_name: string | null; username: string | null } | null) =>
  profile?.display_name || profile?.username || '';

function blameOldServer(error: Error & { code?: string }): never {
  const isMissing =
    ['PGRST202', '42883'].includes(error.code ?? '') ||
    /could not find the function/i.test(error.message);
  throw isMissing ? new StoryServerOutdatedError() : error;
}
