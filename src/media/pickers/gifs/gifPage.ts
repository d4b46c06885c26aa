import { SUPABASE_URL } from '@/core/backend';
import { cutText } from '@/core/cutText';
import {
  type Fields,
  isNumber,
  isObject,
  isOneOf,
  isText,
  matches,
} from '@/messages/format/untrusted';

export type GifKind = 'gifs' | 'stickers';
export type GifProvider = keyof typeof PROVIDER_NAMES;

/** A GIF or an animated sticker. */
export interface GifItem {
  id: string;
  title: string;
  width: number;
  height: number;
  previewUri: string;
  previewMime: string;
  sendUri: string;
  sendMime: string;
  /** In pixels, or 0 if unknown. */
  sendWidth: number;
  sendHeight: number;
  /** Identifies the GIF when the server is told that it was sent. */
  slug?: string;
}

/** An advertisement between the results, as an HTML page. */
export interface GifAd {
  key: string;
  html: string;
  width: number;
  height: number;
  /** Index of the result before which the advertisement is shown. */
  index: number;
}

export interface GifPage {
  items: GifItem[];
  ads: GifAd[];
  /** Where the next page begins; null after the last one. */
  next: string | null;
  provider: GifProvider | null;
}

export const PROVIDER_NAMES = { klipy: 'KLIPY', tenor: 'Tenor', giphy: 'GIPHY' } as const;

const PROVIDERS = ['klipy', 'tenor', 'giphy'] as const;
const MAX_TITLE = 140;
const MAX_AD_HTML = 65_536;

/** Reads a response of the server, and skips results that can't be shown or sent. */
export function parseGifPage(answer: unknown): GifPage {
  const { results, ads, next, provider } = fieldsOf(answer);
  const items = listOf(results).flatMap(parseItem);
  const cursor = typeof next === 'string' ? next : '';
  return {
    items,
    ads: listOf(ads).flatMap((ad, place) => parseAd(ad, `ad-${cursor}-${place}`, items.length)),
    next: cursor || null,
    provider: parseProvider(provider),
  };
}

export const parseProvider = (value: unknown): GifProvider | null =>
  isOneOf(value, PROVIDERS) ? value : null;

/** The full address of a file. Null unless the path is on the app's own server. */
export const mediaUri = (path: unknown): string | null =>
  matches(path, /^\/functions\/v1\/gifs\?/) ? SUPABASE_URL + path : null;

function parseItem(entry: unknown): GifItem[] {
  const { id, title, width, height, slug, ...files } = fieldsOf(entry);
  const [preview, send] = [fieldsOf(files.preview), fieldsOf(files.send)];
  const [previewUri, sendUri] = [mediaUri(preview.path), mediaUri(send.path)];
  if (typeof id !== 'string' || !previewUri || !sendUri) return [];
  return [
    {
      id,
      title: typeof title === 'string' ? cutText(title, MAX_TITLE) : '',
      width: measureOf(width) || 1,
      height: measureOf(height) || 1,
      previewUri,
      previewMime: typeof preview.mimeType === 'string' ? preview.mimeType : 'image/gif',
      sendUri,
      sendMime: typeof send.mimeType === 'string' ? send.mimeType : 'video/mp4',
      sendWidth: measureOf(send.width) || measureOf(width),
      sendHeight: measureOf(send.height) || measureOf(height),
      slug: matches(slug, /^[\w-]{1,128}$/) ? slug : undefined,
    },
  ];
}

function parseAd(entry: unknown, key: string, itemCount: number): GifAd[] {
  const { html, ...measures } = fieldsOf(entry);
  const [width, height] = [Number(measures.width), Number(measures.height)];
  const fits = isNumber(width, 50, 728) && isNumber(height, 50, 250);
  if (!fits || !html || !isText(html, MAX_AD_HTML)) return [];
  const index = Math.min(Math.max(Number(measures.index) || 0, 0), itemCount);
  return [{ key, html, width, height, index }];
}

const fieldsOf = (value: unknown): Fields => (isObject(value) ? value : {});
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const measureOf = (value: unknown): number => (isNumber(value, 0) ? value : 0);
