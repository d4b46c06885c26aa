/*
 * Checks that lists of stars are split into payloads the parser accepts, that one bad part rejects
 * a whole payload, and that the newer change wins.
 */
import { expect, test } from 'vitest';
import {
  chunkStarItems,
  parseSelfSyncPayload,
  type StarItem,
  shouldApplyStar,
} from './selfSyncPayload';

const item: StarItem = { id: 'm-1', c: 'c-1', s: true, at: '2026-03-01T10:00:00.000Z' };

test('450 stars are sent in three payloads, and all of them are read correctly', () => {
  // 450 / 200 rounds up to 3 parts, cut at 200 and 400, which leaves 50 for the last.
  const payloads = chunkStarItems(Array(450).fill(item));
  expect(payloads.map(({ items }) => items.length)).toEqual([200, 200, 50]);
  for (const payload of payloads)
    expect(parseSelfSyncPayload(JSON.stringify(payload))).toEqual(payload);
  expect(chunkStarItems([])).toEqual([]);
});

test.each([
  [{ t: 'stars', items: [] }],
  [{ t: 'stars', items: Array(201).fill(item) }],
  [{ t: 'stars', items: [item, { ...item, s: 'true' }] }],
  [{ t: 'stars', items: [{ ...item, id: 'a/b' }] }],
  [{ t: 'stars', items: [{ ...item, at: 'today' }] }],
  [{ t: 'mutes', items: [item] }],
  [null],
])('%j is rejected as a whole', (payload) => {
  expect(parseSelfSyncPayload(JSON.stringify(payload))).toBeNull();
});

test('only a later change replaces a star', () => {
  expect(shouldApplyStar(undefined, item.at)).toBe(true);
  // Equal times count as already applied, so receiving the same event twice changes nothing.
  expect(shouldApplyStar(item.at, item.at)).toBe(false);
  expect(shouldApplyStar(item.at, '2026-03-01T10:00:00.001Z')).toBe(true);
});
