export type Kind = 'gifs' | 'stickers';

/** A service that knows GIFs and stickers. It hears what is looked for, never by whom. */
export interface Provider {
  name: 'klipy' | 'tenor' | 'giphy';
  find(wish: Wish): Promise<Page>;
  categories?(kind: Kind): Promise<{ name: string; query: string; preview: string }[]>;
  /** Tells that a result was sent, which brings it up in searches. */
  share?(kind: Kind, slug: string, query: string): Promise<unknown>;
}

export interface Wish {
  kind: Kind;
  /** Empty for what many people send at the moment. */
  query: string;
  /** Where the page before has ended; empty for the first one. */
  cursor: string;
  limit: number;
  /** The place that the app has for advertisements. */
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
  /** In bytes, where the provider tells it. */
  size?: number;
}

/** The largest file that the app sends. */
const MAX_SEND_BYTES = 8_388_608;
const PATIENCE_MS = 8000;

export type Query = Record<string, string | number | undefined>;

/** What has no value is left out of the query. */
export async function ask(address: string, query: Query, init?: RequestInit) {
  const url = new URL(address);
  for (const [name, value] of Object.entries(query))
    if (value !== undefined && value !== '') url.searchParams.set(name, String(value));
  const signal = AbortSignal.timeout(PATIENCE_MS);
  const answer = await fetch(url, { ...init, signal }).catch(() => {
    // The failure itself can name the address, and with it the key.
    throw new Error('No answer');
  });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return answer.json();
}

/**
 * A result with the best of its files, each list the best one first. None when there is nothing to
 * show or to send.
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
