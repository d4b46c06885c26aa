/*
 * Asks the server function `gifs` for its status, categories, result pages and signed addresses,
 * and sends a chosen result as an encrypted attachment. Status and categories stay in memory for a
 * limited time, while a page is requested on each call. Replies are unknown data, so they are
 * parsed or checked before callers get them. Sending has a fixed order: download the bytes, upload
 * them encrypted, keep a local copy, hand the message to the chat store, and then report the
 * share.
 */
import { FunctionsHttpError } from '@supabase/supabase-js';
import { requireSession } from '@/core/auth/session';
import { untilSignOut } from '@/core/auth/signOutSteps';
import { supabase } from '@/core/backend';
import type { MessageMedia, MessageRecord } from '@/core/storage/messageRecord';
import { forAccount } from '@/media/accountFiles';
import { uploadEncryptedBytes } from '@/media/extensionMedia';
import { functionError } from '@/media/functionError';
import { mediaCache } from '@/media/mediaCache';
import { readUriBytes } from '@/media/readUriBytes';
import type { MessagePayload } from '@/messages/format/payload';
import { isObject } from '@/messages/format/untrusted';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { HttpError } from '@/platform/network/httpError';
import type { GifAdContext } from './adContext';
import {
  type GifItem,
  type GifKind,
  type GifPage,
  type GifProvider,
  listOf,
  mediaUri,
  parseGifPage,
  parseProvider,
} from './gifPage';

export interface GifStatus {
  configured: boolean;
  provider: GifProvider | null;
  /** When the server reported this, in milliseconds. */
  at: number;
}

/** A search that the panel offers as a button. */
export interface GifCategory {
  name: string;
  query: string;
  previewUri: string;
}

/**
 * Five minutes for the status, and one hour for the categories below.
 */
const STATUS_LIFE_MS = 300_000;
const CATEGORIES_LIFE_MS = 3_600_000;
const PAGE_SIZES = { gifs: 24, stickers: 32 };
const GIF_TYPES = ['video/mp4', 'image/gif', 'image/webp'];
const STICKER_TYPES = ['image/png', 'image/gif', 'image/webp'];

/**
 * Has its own class so that callers can tell a server without GIF search from a failed request.
 * The search panel turns it into the status "not-configured" instead of a failure text.
 */
export class GifNotConfiguredError extends Error {
  constructor() {
    super('GIF search isn’t set up on this server yet.');
  }
}

/**
 * Loads GIFs and stickers through the app's own server, so that their provider gets no request from
 * this device.
 */
export class GifService {
  #status?: GifStatus;
  /**
   * The lists for GIFs and for stickers expire separately, because each kind has its own entry and
   * time.
   */
  readonly #categories = new Map<GifKind, { list: GifCategory[]; at: number }>();

  async status(): Promise<GifStatus> {
    // Only successful answers are stored, so the next call after a failure asks again. An answer
    // that is 299,999 ms old is still used, one of 300,000 ms isn't.
    if (this.#status && Date.now() - this.#status.at < STATUS_LIFE_MS) return this.#status;
    const { data, error } = await askServer({ action: 'status' });
    if (error) throw new Error(await functionError(error, 'GIF search is unavailable'));
    // Only a literal `true` counts as configured. A missing or malformed answer therefore means
    // false.
    this.#status = {
      configured: data?.configured === true,
      provider: parseProvider(data?.provider),
      at: Date.now(),
    };
    return this.#status;
  }

  /** Returns an empty list if the request fails. */
  async categories(kind: GifKind = 'gifs'): Promise<GifCategory[]> {
    const known = this.#categories.get(kind);
    if (known && Date.now() - known.at < CATEGORIES_LIFE_MS) return known.list;
    const { data, error } = await askServer({ action: 'categories', kind });
    // The failure isn't stored, so the next call tries again. An empty list from a successful
    // request is kept for the full hour.
    if (error) return [];
    // `parseCategory` returns an array of one or none, so `flatMap` drops unusable entries.
    const list = listOf(data?.categories).flatMap(parseCategory);
    this.#categories.set(kind, { list, at: Date.now() });
    return list;
  }

  /** Returns the results of a search, or popular GIFs without one. */
  async fetchPage(
    query: string,
    cursor?: string | null,
    ad?: GifAdContext,
    kind: GifKind = 'gifs',
  ): Promise<GifPage> {
    // A blank query becomes undefined, which also selects the action: "  " asks for trending
    // results, " mango " searches for "mango".
    const q = query.trim() || undefined;
    const { data, error } = await askServer({
      action: q ? 'search' : 'trending',
      q,
      pos: cursor || undefined,
      limit: PAGE_SIZES[kind],
      ad,
      kind,
    });
    if (!error) return parseGifPage(data);
    // Status 503 means that the server has no GIF search. Other failures become an ordinary error
    // with a text to show.
    if (error instanceof FunctionsHttpError && error.context.status === 503)
      throw new GifNotConfiguredError();
    throw new Error(await functionError(error, 'GIF search failed'));
  }

  /**
   * Returns the address on the app's own server for each address of a provider, or null. Never
   * fails.
   */
  async sign(urls: string[]): Promise<(string | null)[]> {
    const { data } = await askServer({ action: 'sign', urls });
    return listOf(data?.paths).map(mediaUri);
  }

  /** Sends a GIF. If the message can't be delivered, it has the status "failed" in the chat. */
  async send(
    conversationId: string,
    item: GifItem,
    replyTo?: MessageRecord | null,
    query = '',
  ): Promise<void> {
    // Checked before the download, so that a demo account causes no request.
    if (requireSession().isDemo)
      throw new Error('GIFs need a real account so they can be encrypted and uploaded.');
    const bytes = await download(item.sendUri, 'Could not download the GIF');
    // Only the label changes here, the bytes are not converted. An item marked image/png is sent
    // as video/mp4.
    const mimeType = GIF_TYPES.includes(item.sendMime) ? item.sendMime : 'video/mp4';
    const toPayload = (media: MessageMedia): MessagePayload => ({
      t: 'gif',
      media,
      title: item.title || undefined,
    });
    await sendBytes(conversationId, item, bytes, mimeType, toPayload, replyTo);
    // Runs only after the message was handed over, and isn't awaited, so the sender doesn't wait
    // for the report.
    if (item.slug) void this.share(item.slug, query);
  }

  async sendSticker(
    conversationId: string,
    item: GifItem,
    replyTo?: MessageRecord | null,
    query = '',
  ): Promise<void> {
    if (requireSession().isDemo)
      throw new Error(
        'Stickers from KLIPY need a real account so they can be encrypted and uploaded.',
      );
    const bytes = await download(item.sendUri, 'Could not download the sticker');
    // Unlike for GIFs, image/png is kept, and the type for unlisted ones is image/webp.
    const mimeType = STICKER_TYPES.includes(item.sendMime) ? item.sendMime : 'image/webp';
    const toPayload = (media: MessageMedia): MessagePayload => ({ t: 'sticker', media });
    await sendBytes(conversationId, item, bytes, mimeType, toPayload, replyTo);
    if (item.slug) void this.share(item.slug, query, 'stickers');
  }

  /** Reports to the provider, through the server, that a GIF was sent. Never fails. */
  async share(slug: string, query: string, kind: GifKind = 'gifs'): Promise<void> {
    await askServer({ action: 'share', slug, q: query.trim() || undefined, kind });
  }
}

export const gifService = new GifService();

const askServer = (body: object) => supabase.functions.invoke('gifs', { body });

const download = (uri: string, refusal: string): Promise<Uint8Array> =>
  readUriBytes(uri, untilSignOut()).catch((error) => {
    // An HTTP refusal gets a text that fits what was downloaded. Other errors pass through
    // unchanged.
    throw error instanceof HttpError ? new Error(refusal) : error;
  });

async function sendBytes(
  conversationId: string,
  { sendWidth, sendHeight }: GifItem,
  bytes: Uint8Array,
  mimeType: string,
  toPayload: (media: MessageMedia) => MessagePayload,
  replyTo?: MessageRecord | null,
): Promise<void> {
  // The upload comes first because the payload is built from the media record it returns. A width
  // or height of 0 means unknown and is left out.
  const media = await uploadEncryptedBytes(bytes, conversationId, {
    mimeType,
    width: sendWidth || undefined,
    height: sendHeight || undefined,
  });
  const localUri = await keepCopy(media, bytes);
  const { send } = useMessagesStore.getState();
  await send(conversationId, toPayload(media), { mediaId: media.mediaId, localUri, replyTo });
}

/** Stores the GIF on the sender's device, so that it isn't downloaded again. */
async function keepCopy(media: MessageMedia, bytes: Uint8Array): Promise<string | undefined> {
  try {
    return await forAccount(async ({ userId }) => {
      const file = mediaCache.fileFor(userId, media);
      await file.write(bytes);
      return file.uri;
    });
  } catch {
    return undefined; // Then the GIF is downloaded, as on other devices.
  }
}

function parseCategory(entry: unknown): GifCategory[] {
  if (!isObject(entry)) return [];
  const { name, query, preview } = entry;
  const previewUri = mediaUri(preview);
  if (!previewUri || typeof name !== 'string' || typeof query !== 'string') return [];
  // Limits what the server can put on a button and into a search: 40 characters for the name, 100
  // for the query.
  return [{ name: name.slice(0, 40), query: query.slice(0, 100), previewUri }];
}
