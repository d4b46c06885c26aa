/*
 * Checks the readers of message text against exact examples and against thousands of generated
 * texts. The examples fix what tokens, mentions, previews, emoticons and media tokens come out of
 * a text. The generated texts come from one list of mark fragments and go through all four
 * readers, once to see that no letter is lost and once to measure the time. The provider addresses
 * also run through the server's function, because app and server each have a check of their own
 * and must not drift apart.
 */
import { expect, test } from 'vitest';
import { toMediaPath } from '../../../supabase/functions/gifs/mediaPath.ts';
import { oneOf, random, SEED } from '../../../test/random.ts';
import { convertEmoticons } from './emoticons';
import { parseMentions, plainPreview, tokenize } from './markup';
import { isProviderUrl, mediaToken, parseSpaceMedia } from './spaceMedia';

/**
 * The user name is awkward on purpose: "$&" would turn into the matched mention if names were
 * inserted as a plain replacement string, and the underscore shows that marks are stripped after
 * the names are in.
 */
const lookups = { user: () => 'as_ha $&', role: () => 'Mods', channel: () => 'general' };

test.each([
  ['', []],
  [
    '**a** *b* _c_ ~~d~~||e||',
    ['bold:a', 'text: ', 'italic:b', 'text: ', 'italic:c', 'text: ', 'strike:d', 'spoiler:e'],
  ],
  ['<@u_1><@&r-2><#c>x@here', ['user:u_1', 'role:r-2', 'channel:c', 'text:x', 'everyone:@here']],
  ['`<@u> **a**`', ['code:<@u> **a**']],
  ['**<@u>\nb**', ['bold:<@u>\nb']],
  ['```js\n`a`\n```', ['codeblock:`a`\n']],
  ['```two words\na```', ['codeblock:two words\na']],
  ['snake_case_name *a\nb*', ['text:snake_case_name *a\nb*']],
  [
    'https://a.test/b_c_d.<#c> HTTPS://a',
    ['link:https://a.test/b_c_d.', 'channel:c', 'text: HTTPS://a'],
  ],
  // The invisible marks in both texts would show the end of the address before its host.
  ['\u202ehttps://a.test/b', ['link:https://a.test/b']],
  ['\u200fhttps://a.test/\u200fb', ['text:\u200f', 'link:https://a.test/', 'text:\u200fb']],
])('%j is split into its tokens', (text, expected) => {
  // Mentions carry an id and the other tokens a value, so both are flattened to "kind:content" to
  // keep the table readable.
  const shown = tokenize(text).map((token) => `${token.t}:${'v' in token ? token.v : token.id}`);
  expect(shown).toEqual(expected);
});

test('repeated mentions count once, also in code, and "@here" only counts at the start of a word', () => {
  // Ids come in the order of their first appearance, so "b" stands before "a" although it is
  // repeated later.
  expect(parseMentions('<@b> `<@a>` <@&r> <@b> @here!')).toEqual({
    users: ['b', 'a'],
    roles: ['r'],
    everyone: true,
  });
  // The first has a letter before the "@", the second has more letters after "here".
  expect(parseMentions('me@everyone @heretic').everyone).toBe(false);
});

test('a preview shows names instead of ids, has no marks, and hides spoilers', () => {
  expect(plainPreview('**hi** <@a> <@&r> in <#c> ||the end|| ```a```', lookups)).toBe(
    'hi @asha $& @Mods in #general ▒▒▒▒ [code]',
  );
  expect(plainPreview(' <sticker:halu/cats/wave-1>\n', lookups)).toBe('🏷️ Sticker');
});

/**
 * Mostly halves of marks, so that joining them gives unclosed, overlapping and nested ones. The
 * lone surrogate is half an emoji. Only the piece "a" contains that letter, which lets a test
 * count it.
 */
const PIECES = [
  '`',
  '```',
  '*',
  '**',
  '_',
  '~~',
  '||',
  '|',
  '<@',
  '<@&',
  '<#',
  '>',
  '@here',
  'https://',
  '<gif:1x1:',
  'a',
  ' ',
  '\n',
  '\ud83d',
  ':)',
];

/**
 * Only the tokens are returned. The other readers run for their time and to show that they don't
 * throw.
 */
function readInEveryWay(text: string) {
  parseMentions(text);
  plainPreview(text, lookups);
  convertEmoticons(text);
  return tokenize(text);
}

test(`no text makes the markup throw or lose letters (SEED=${SEED})`, () => {
  const letters = (text: string) => text.replace(/[^a]/g, '');
  for (let turn = 0; turn < 3000; turn++) {
    // Avoid a language name after the marks of a code block, because it is dropped on purpose.
    const text = Array.from({ length: random(30) }, () => oneOf(PIECES))
      .join('')
      .replace(/```(?=\w)/g, '``` ');
    // Marks may vanish from the tokens, but each "a" has to turn up in a value or an id.
    const kept = readInEveryWay(text).map((token) => ('v' in token ? token.v : token.id));
    expect(letters(kept.join('')), text).toBe(letters(text));
  }
});

test(`no text takes more than linear time (SEED=${SEED})`, () => {
  // At this length, linear time is milliseconds, and quadratic time tens of seconds.
  const LENGTH = 200_000;
  // A fraction of a repeat is cut off, so a unit of three characters gives 199,998 instead of
  // 200,000.
  const fill = (unit: string) => unit.repeat(LENGTH / unit.length);
  const randomUnit = () => Array.from({ length: 2 + random(4) }, () => oneOf(PIECES)).join('');
  const texts = [
    ...PIECES.flatMap((piece) => [
      fill(piece),
      fill(`${piece}a`),
      fill(` ${piece}a`),
      piece + fill('a'),
    ]),
    ...Array.from({ length: 30 }, () => fill(randomUnit())),
  ];
  for (const text of texts) {
    const before = process.threadCpuUsage();
    readInEveryWay(text);
    // CPU time of this thread, from microseconds to milliseconds, so that waiting for other
    // processes doesn't count.
    expect(
      process.threadCpuUsage(before).user / 1000,
      JSON.stringify(text.slice(0, 30)),
    ).toBeLessThan(1500);
  }
});

test('only a text that is nothing but a media token is media, and its token stays the same', () => {
  const gif = '<gif:200x100:https://media2.giphy.com/a.gif>';
  for (const token of [gif, '<sticker:halu/cats/wave-1>']) {
    const media = parseSpaceMedia(` ${token}\n`);
    expect(media && mediaToken(media)).toBe(token);
  }
  // A width of 0 is raised to 1 and doesn't make the token invalid.
  expect(parseSpaceMedia(gif.replace('200', '0'))).toMatchObject({ width: 1, height: 100 });
  // Refused are surrounding text, a width of five digits, a foreign host and a capital letter in a
  // sticker's path.
  for (const text of [
    `see ${gif}`,
    gif.replace('200', '20000'),
    gif.replace('giphy', 'evil'),
    '<sticker:halu/Cats/a>',
  ])
    expect(parseSpaceMedia(text), text).toBeNull();
});

test.each([
  ['https://static.klipy.com/a', true],
  ['https://c.tenor.com/a', true],
  ['https://media.tenor.com/a', true],
  ['https://MEDIA12.giphy.com/a', true],
  ['https://i.giphy.com/a', true],
  ['https://i2.giphy.com/a', false],
  ['https://a.media.giphy.com/a', false],
  ['https://i.giphy.com.evil.test/a', false],
  ['https://i.giphy.com@evil.test/a', false],
  ['https://me@i.giphy.com/a', false],
  ['https://i.giphy.com:8443/a', false],
  ['http://i.giphy.com/a', false],
  ['no address', false],
])('app and server agree whether %s is an address of a media provider', async (address, isOne) => {
  // The server's function answers a refused address with an empty text. Comparing both answers at
  // once shows which side differs.
  expect([isProviderUrl(address), (await toMediaPath(address, 'secret')) !== '']).toEqual([
    isOne,
    isOne,
  ]);
});

test('emoticons become emoji only as whole words, and never in a text with code', () => {
  // Line breaks separate words as spaces do, while a letter or bracket that touches the emoticon
  // keeps it as typed.
  expect(convertEmoticons(":) :-P\n<3 a:) (:) XD :'(")).toBe('🙂 😛\n❤️ a:) (:) XD 😢');
  expect(convertEmoticons('`a` :)')).toBe('`a` :)');
});
