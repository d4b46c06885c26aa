/*
 * Checks emoji search, the recent emoji and the delete key. The search tests run against the real
 * word tables, so a change to those tables can break them. The tests of recent emoji go through
 * stored text: they write it, show the account and then import the module that reads it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { dropLastGrapheme } from './dropLastGrapheme';
import { findEmoji, loadEmojiGroups } from './emojiGroups';

const KEY = 'halu.emoji.recents.asha';

// The first row also covers upper case and a double space. English words work in Hindi as well,
// because loadEmojiGroups joins both languages.
test.each([
  ['en', 'RED  heart', '❤️'],
  ['en', 'family woman girl', '👩‍👧'],
  ['hi', 'heart red', '❤️'],
  ['hi', 'लाल दिल', '❤️'],
  ['bn', 'হৃদয়', '❤️'],
  ['te', 'నవ్వుతున్న', '😄'],
  ['ta', 'இதயம்', '❤️'],
  ['mr', 'हृदय', '❤️'],
])('in the language %s, "%s" finds %s', async (language, query, emoji) => {
  expect(findEmoji(await loadEmojiGroups(language), query)).toContain(emoji);
});

test('emoji are in groups, including the newest, and a search returns the first 160', async () => {
  const groups = await loadEmojiGroups('en');
  expect(groups[0]).toMatchObject({ key: 'smileys', icon: '😀' });
  expect(groups[0]?.emojis.map(([emoji]) => emoji)).toContain('🫪');
  const found = findEmoji(groups, 'a');
  expect(found).toHaveLength(160);
  expect(found[0]).toBe('😀');
});

// recentEmoji holds its list in a module, so without the reset the next test would see the list of
// the previous one.
beforeEach(() => vi.resetModules());

/**
 * The text has to be stored before the account is shown and the module is imported. Null leaves
 * the storage as it is.
 */
async function recentEmojiAfter(stored: string | null) {
  if (stored) await keyValueStore.setItem(KEY, stored);
  await (await import('@/core/auth/personalState')).showPersonalState('asha');
  return import('./recentEmoji');
}

test.each([
  [null, []],
  ['{"a":1}', []],
  ['{"emojis":["😀', []],
  ['{"emojis":["😀","👍"]}', ['😀', '👍']],
])('the recent emoji are read from the stored text %s', async (stored, emojis) => {
  const { loadRecentEmoji } = await recentEmojiAfter(stored);
  expect(await loadRecentEmoji()).toEqual(emojis);
});

// The list starts with "0" to "31". Using "5" just moves it, and the thumb makes 33 entries, so
// "31" falls off the end.
test('an emoji that is used again moves to the front, and the 33rd is dropped', async () => {
  const emojis = Array.from({ length: 32 }, (_, i) => String(i));
  const { loadRecentEmoji, rememberEmoji } = await recentEmojiAfter(JSON.stringify({ emojis }));
  await loadRecentEmoji();
  for (const emoji of ['5', '👍']) rememberEmoji(emoji);
  const stored = JSON.parse((await keyValueStore.getItem(KEY)) ?? '').emojis;
  expect(stored.slice(0, 3)).toEqual(['👍', '5', '0']);
  expect(stored).toHaveLength(32);
  expect(stored).not.toContain('31');
});

test.each([
  ['Hi 👩‍👧', 'Hi '],
  ['👍👍🏽', '👍'],
  ['❤️', ''],
  ['🇮🇳🇮🇳', '🇮🇳'],
  ['1️⃣', ''],
  ['🏴󠁧󠁢󠁥󠁮󠁧󠁿', ''],
  ['कि', 'क'],
  ['ab', 'a'],
  ['', ''],
])('the delete key turns "%s" into "%s"', (text, rest) => {
  expect(dropLastGrapheme(text)).toBe(rest);
});
