import { isAfter, toMillis } from '../format/times';
import { isObject, matches, readJson } from '../format/untrusted';

/** An event that a device sends to the account's other devices. */
export type SelfSyncPayload = StarsSyncPayload | ReadsSyncPayload;

export interface StarsSyncPayload {
  t: 'stars';
  items: StarItem[];
}

export interface StarItem {
  /** The id of the message. */
  id: string;
  /** The id of its conversation. */
  c: string;
  /** Whether it is starred now. */
  s: boolean;
  at: string;
}

export interface ReadsSyncPayload {
  t: 'reads';
  items: ReadItem[];
}

export interface ReadItem {
  /** The id of the conversation. */
  c: string;
  /** Time of the latest message that was read. */
  at: string;
}

export const MAX_STAR_ITEMS = 200;

const ID = /^[a-z\d-]{1,64}$/i;

/** Returns null if a single item is invalid. */
export function parseSelfSyncPayload(text: string): SelfSyncPayload | null {
  const payload = readJson(text);
  if (!isObject(payload) || !Array.isArray(payload.items)) return null;
  const { t, items } = payload;
  if (items.length === 0 || items.length > MAX_STAR_ITEMS) return null;
  if (t === 'stars' && items.every(isStarItem))
    return { t, items: items.map(({ id, c, s, at }) => ({ id, c, s, at })) };
  if (t === 'reads' && items.every(isReadItem))
    return { t, items: items.map(({ c, at }) => ({ c, at })) };
  return null;
}

/** @param currentUpdatedAt when the star on this device was last changed */
export const shouldApplyStar = (
  currentUpdatedAt: string | undefined,
  incomingAt: string,
): boolean => !currentUpdatedAt || isAfter(incomingAt, currentUpdatedAt);

export const chunkStarItems = (items: StarItem[]): StarsSyncPayload[] =>
  chunks(items).map((part) => ({ t: 'stars', items: part }));

export const chunkReadItems = (items: ReadItem[]): ReadsSyncPayload[] =>
  chunks(items).map((part) => ({ t: 'reads', items: part }));

const chunks = <Item>(items: Item[]): Item[][] =>
  Array.from({ length: Math.ceil(items.length / MAX_STAR_ITEMS) }, (_, n) =>
    items.slice(n * MAX_STAR_ITEMS, (n + 1) * MAX_STAR_ITEMS),
  );

const isStarItem = (item: unknown): item is StarItem =>
  isObject(item) && matches(item.id, ID) && typeof item.s === 'boolean' && isReadItem(item);

const isReadItem = (item: unknown): item is ReadItem =>
  isObject(item) &&
  matches(item.c, ID) &&
  typeof item.at === 'string' &&
  !Number.isNaN(toMillis(item.at));
