/*
 * Checks which story JSON is read, repaired or refused, and how a story is quoted in a chat
 * message. The cases vary one valid text story and one valid photo story, so each shows the effect
 * of a few fields.
 */
import { expect, test } from 'vitest';
import { parseStoryPayload, storyReactionText, storyReplyText } from './storyPayload';

const text = { t: 'story', kind: 'text', text: ' Hello ', bg: '#aabbcc', font: 'mono' } as const;
const older = { path: 'p', key: 'k', nonce: 'n', hash: 'h', mimeType: 'image/png', size: 0 };
const media = { ...older, v: 2, chunkSize: 65_536 } as const;
const photo = { t: 'story', kind: 'image', media } as const;
const parse = (value: unknown) => parseStoryPayload(JSON.stringify(value));

// Each row holds a name, the story sent and the story read. Extras that are too long are dropped,
// not cut.
test.each([
  ['a text', { ...text, text: 'a'.repeat(700) }, { ...text, text: 'a'.repeat(700) }],
  ['a wrong look', { ...text, bg: 'red', font: 'x' }, { ...text, bg: '#0E7490', font: 'sans' }],
  ['a question', { ...text, prompt: ' Why? ', more: 1 }, { ...text, prompt: 'Why?' }],
  ['long extras', { ...photo, caption: 'a'.repeat(501), prompt: 'a'.repeat(121) }, photo],
  ['a wrong width', { ...photo, media: { ...media, width: -1 } }, photo],
  ['the older form', { ...photo, media: { ...media, v: 1 } }, { ...photo, media: older }],
])('a story with %s is read', (_, sent, read) => {
  // toEqual ignores properties that are undefined, such as a missing caption.
  expect(parse(sent)).toEqual(read);
});

test.each([
  null,
  { ...text, t: 'text' },
  { ...text, text: '  ' },
  { ...text, text: 'a'.repeat(701) },
  { ...photo, kind: 'video' },
  { ...photo, media: { ...media, size: -1 } },
  { ...photo, media: { ...media, key: '' } },
  { ...photo, media: { ...media, v: 3 } },
  { ...photo, media: { ...media, chunkSize: 4_194_305 } },
])('an invalid story is refused: %#', (sent) => {
  expect(parse(sent)).toBeNull();
});

test('replies and reactions quote the story in one line, without cutting an emoji in half', () => {
  expect(storyReplyText({ ...text, text: 'Two\n\n words' }, ' Yes ')).toBe(
    '\u21a9\ufe0f Replied to your story · “Two words”\nYes',
  );
  expect(storyReactionText(photo, '🔥')).toBe('🔥 Reacted to your story · “📷 Photo”');
  // Each emoji takes two UTF-16 units, so 50 of them exceed the limit of 80. Cutting at 79 halves
  // the 40th, which is dropped, and 39 remain before the ellipsis.
  expect(storyReactionText({ ...text, text: '😀'.repeat(50) }, '🔥')).toContain(
    `“${'😀'.repeat(39)}…”`,
  );
});
