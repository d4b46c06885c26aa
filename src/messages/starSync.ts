import { isAfter, toMillis } from './times';
import { isObject, matches, readJson } from './untrusted';

/** What a device tells the account's other devices about stars. */
export interface StarsSyncPayload {
  t: 'stars';
  items: StarItem[];
}

export interface StarItem {
  /** Of the message. */
  id: string;
  /** Its conversation. */
  c: string;
  /** Whether it is starred now. */
  s: boolean;
  at: string;
}

export const MAX_STAR_ITEMS = 200;

const ID = /^[a-z\d-]{1,64}$/i;

/** Null when a single item is wrong. */
export function parseSelfSyncPayload(text: string): StarsSyncPayload | null {
  const payload = readJson(text);
  if (!isObject(payload) || payload.t !== 'stars' || !Array.isArray(payload.items)) return null;
  const items = payload.items.flatMap((item) => parseItem(item) ?? []);
  const isWhole = items.length === payload.items.length;
  return isWhole && items.length > 0 && items.length <= MAX_STAR_ITEMS
    ? { t: 'stars', items }
    : null;
}

/** @param currentUpdatedAt of the star as this device knows it */
export const shouldApplyStar = (
  currentUpdatedAt: string | undefined,
  incomingAt: string,
): boolean => !currentUpdatedAt || isAfter(incomingAt, currentUpdatedAt);

export function chunkStarItems(items: StarItem[]): StarsSyncPayload[] {
  const payloads: StarsSyncPayload[] = [];
  for (let start = 0; start < items.length; start += MAX_STAR_ITEMS)
    payloads.push({ t: 'stars', items: items.slice(start, start + MAX_STAR_ITEMS) });
  return payloads;
}

function parseItem(value: unknown): StarItem | null {
  if (!isObject(value)) return null;
  const { id, c, s, at } = value;
  const isItem =
    matches(id, ID) &&
    matches(c, ID) &&
    typeof s === 'boolean' &&
    typeof at === 'string' &&
    !Number.isNaN(toMillis(at));
  return isItem ? { id, c, s, at } : null;
}
