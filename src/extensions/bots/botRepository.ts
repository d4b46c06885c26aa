/*
 * Loads, caches and changes bots. `getByUserId` answers from `useKnownBots` while an entry is
 * fresh, whereas the two lists are requested on each call and don't fill that cache. Creating a
 * bot, replacing its token and deleting it go through the `bot-admin` function, while edits write
 * to the table. An edit or deletion empties the cached entry, and `useBotInfo`, which watches it,
 * then asks for the bot again.
 */
import type { Answer } from '@schema';
import { create } from 'zustand';
import { requireSession } from '@/core/auth/session';
import { callProcedure, supabase } from '@/core/backend';
import { storeWriter } from '@/core/storeWriter';
import { callFunction } from '../callFunction';
import { type BotCommand, isValidMiniAppUrl, parseBotCommands } from './botRules';

export interface BotInfo {
  userId: string;
  ownerId: string;
  name: string;
  username?: string;
  description: string | null;
  commands: BotCommand[];
  miniAppUrl: string | null;
  isPublic: boolean;
  /** Only loaded for the person's own bots. */
  webhookUrl?: string | null;
}

export type NewBot = {
  username: string;
  name: string;
  description?: string;
  commands: BotCommand[];
  miniAppUrl?: string;
  isPublic: boolean;
};

/** Null clears a field. */
export type BotChanges = Partial<
  Pick<BotInfo, 'description' | 'commands' | 'miniAppUrl' | 'webhookUrl' | 'isPublic'>
>;

/**
 * The username comes from the joined profile, so it arrives nested and not as a column of the bot.
 */
const COLUMNS =
  'user_id, owner_id, name, description, commands, mini_app_url, is_public, profile:profiles!bots_user_id_fkey(username)';
/**
 * Five minutes. An entry that is 299,999 ms old is still used, and one of exactly 300,000 ms is
 * read again.
 */
const FRESH_MS = 300_000;
const DIRECTORY_SIZE = 50;

/** The last result for each user id. `bot` is null if the user is a person. */
export const useKnownBots = create<Record<string, { bot: BotInfo | null; at: number } | undefined>>(
  () => ({}),
);

const beginWriting = storeWriter(useKnownBots);

export class BotRepository {
  /**
   * Running requests by user id. A chat's badge, command list and mini app button share one
   * request, because they all ask at the same time.
   */
  readonly #lookUps = new Map<string, Promise<BotInfo | null>>();

  async listPublic(query = ''): Promise<BotInfo[]> {
    // Drops characters that have a meaning in a pattern or a filter, so that they don't act as
    // wildcards: `50%_a` becomes `50a`.
    const wanted = query
      .trim()
      .normalize()
      .replace(/[%_\\,()]/g, '');
    const listed = supabase.from('bots').select(COLUMNS).eq('is_public', true);
    // A single character is too short to filter by. `w` lists the first 50 public bots by name,
    // while `we` finds names that contain it in upper or lower case.
    const found = wanted.length >= 2 ? listed.ilike('name', `%${wanted}%`) : listed;
    const { data } = await found.order('name').limit(DIRECTORY_SIZE).throwOnError();
    return data.map((row) => toBot(row, row.profile?.username));
  }

  /** Never fails. If the request fails, returns the bot that was known before. */
  async getByUserId(userId: string, force = false): Promise<BotInfo | null> {
    // Read before the request, so that a failed one can fall back to it even when it is stale.
    const known = useKnownBots.getState()[userId];
    if (known && !force && Date.now() - known.at < FRESH_MS) return known.bot;
    // `force` skips a fresh entry but still joins a request that is running. `finally` removes the
    // request after success and failure alike, or later calls would get the same old result for
    // good.
    const lookUp =
      this.#lookUps.get(userId) ??
      readBot(userId)
        .catch(() => known?.bot ?? null)
        .finally(() => this.#lookUps.delete(userId));
    this.#lookUps.set(userId, lookUp);
    return lookUp;
  }

  async myBots(): Promise<BotInfo[]> {
    const rows = await callProcedure('my_bots');
    return rows.map((row) => ({ ...toBot(row, row.username), webhookUrl: row.webhook_url }));
  }

  /** The backend returns the token only this once. */
  async create(bot: NewBot): Promise<{ token: string }> {
    const wish = { action: 'create', ...bot };
    const { token } = await callFunction('bot-admin', wish, 'Could not create the bot');
    return { token: String(token) };
  }

  async rotateToken(botUserId: string): Promise<string> {
    const wish = { action: 'rotate', botUserId };
    return String((await callFunction('bot-admin', wish, 'Could not rotate the token')).token);
  }

  /**
   * Resolves once a response comes without `hasMore`. If a request fails on the way, the error
   * ends the loop and the cached bot stays, although some messages may already be gone.
   */
  async remove(botUserId: string): Promise<void> {
    const wish = { action: 'delete', botUserId };
    // Each request deletes only some of a busy bot's messages.
    while ((await callFunction('bot-admin', wish, 'Could not delete the bot')).hasMore);
    // Zustand merges this into the state, so the entries of other users stay.
    useKnownBots.setState({ [botUserId]: undefined });
  }

  /**
   * A key that is missing from `changes` is undefined and falls out of the JSON body, so its
   * column keeps its value. `{ isPublic: true }` changes one column only.
   */
  async update(botUserId: string, changes: BotChanges): Promise<void> {
    await supabase
      .from('bots')
      .update({
        description: changes.description,
        commands: changes.commands,
        mini_app_url: changes.miniAppUrl,
        webhook_url: changes.webhookUrl,
        is_public: changes.isPublic,
      })
      .eq('user_id', botUserId)
      .throwOnError();
    useKnownBots.setState({ [botUserId]: undefined });
  }
}

export const botRepository = new BotRepository();

async function readBot(userId: string): Promise<BotInfo | null> {
  // Returns before anything is cached or requested, so a demo session never reaches the backend
  // here.
  if (requireSession().isDemo) return null;
  const write = beginWriting();
  const { data } = await supabase
    .from('bots')
    .select(COLUMNS)
    .eq('user_id', userId)
    .maybeSingle()
    .throwOnError();
  const bot = data && toBot(data, data.profile?.username);
  // A missing row is cached as a null bot, so a person isn't looked up again for the next five
  // minutes.
  write(() => ({ [userId]: { bot, at: Date.now() } }));
  return bot;
}

/**
 * The columns that both sources share. `my_bots` returns the username flat and the table query
 * nests it in the profile, so `toBot` takes it as a separate argument.
 */
type BotRow = Omit<Answer<'my_bots'>[number], 'username' | 'webhook_url'>;

/**
 * Stored values are checked again on reading: invalid commands are skipped, and an invalid mini
 * app address becomes null.
 */
const toBot = (row: BotRow, username?: string | null): BotInfo => ({
  userId: row.user_id,
  ownerId: row.owner_id,
  name: row.name,
  username: username ?? undefined,
  description: row.description,
  commands: parseBotCommands(row.commands),
  miniAppUrl: isValidMiniAppUrl(row.mini_app_url) ? row.mini_app_url : null,
  isPublic: row.is_public,
});
