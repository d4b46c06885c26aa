export type Kind = 'gifs' | 'stickers';

/**
 * A service for GIFs and stickers. It gets the search text, but nothing about the person who
 * searches.
 */
export interface Provider {
  name: 'klipy' | 'tenor' | 'giphy';
  find(wish: Wish): Promise<Page>;
  categories?(kind: Kind): Promise<{ name: string; query: string; preview: string }[]>;
  /** Reports that a result was sent, which ranks it higher in searches. */
  share?(kind: Kind, slug: string, query: string): Promise<unknown>;
}

export interface Wish {
  kind: Kind;
  /** Empty to find what many people send at the moment. */
  query: string;
  /** `next` of the previous page. Empty for the first page. */
  cursor: string;
  limit: number;
  /** The space that the app has for advertisements. */
  ad?: AdPlace;
}

export type AdPlace = Partial<
  Record<'os' | 'osVersion' | 'language', string> &
    Record<'screenW' | 'screenH' | 'pixelRatio' | 'slotMaxW', number>
>;

export interface Page {
  results: Result[];
  ads: { html: string; width: number; height: number; index: number }[];
  /** The cursor of the next page; empty after the last one. */
  next: string;
}

export interface Result {
  id: string;
  title: string;
  width: number;
  height: number;
  preview: Media;
  send: Media;
  slug?: string;
}

export interface Media {
  url: string;
  mimeType: string;
  width: number;
  height: number;
  /** In bytes. Missing if the provider doesn't report it. */
  size?: number;
}

/** The largest file that the app sends. */
const MAX_SEND_BYTES = 8_388_608;
const PATIENCE_MS = 8000;

export type Query = Record<string, string | number | undefined>;

/** Requests JSON from a provider. Parameters without a value are left out of the query. */
export async function ask(address: string, query: Query, init?: RequestInit) {
  const url = new URL(address);
  for (const [name, value] of Object.entries(query))
    if (value !== undefined && value !== '') url.searchParams.set(name, String(value));
  const signal = AbortSignal.timeout(PATIENCE_MS);
  const answer = await fetch(url, { ...init, signal }).catch(() => {
    // The original error can contain the address, and with it the API key.
    throw new Error('No answer');
  });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return answer.json();
}

/**
 * Returns a result with the first usable file of each list. Returns an empty list if there is
 * nothing to show or nothing to send.
 */
export function withFiles(
  { id, title = '', slug }: { id: string | number; title?: string; slug?: string },
  previews: (Media | undefined)[],
  sends: (Media | undefined)[],
): Result[] {
  const preview = previews.find((file) => file?.url);
  const send = sends.find((file) => file?.url && (file.size ?? 0) <= MAX_SEND_BYTES);
  if (!preview || !send) return [];
  const { width, height } = preview;
  return [{ id: String(id), title, slug, width, height, preview, send }];
}
