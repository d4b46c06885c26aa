/*
 * Checks how a message is split into blocks, and which messages count as emoji only.
 */
import { expect, test } from 'vitest';
import { isEmojiOnly, messageBlocks } from './messageBlocks';

test('code blocks and paragraphs are separate blocks, without empty lines between them', () => {
  expect(messageBlocks('**Try** this\n```js\nrun()\n```\n```again```\nor not')).toEqual([
    {
      pieces: [
        { t: 'bold', v: 'Try' },
        { t: 'text', v: ' this' },
      ],
    },
    { code: 'run()' },
    { code: 'again' },
    { pieces: [{ t: 'text', v: 'or not' }] },
  ]);
});

test('only messages with nothing but a few emoji are shown large', () => {
  // Skin tones and joined marks may occur in the text. Thirteen emoji exceed the limit of twelve
  // code points, and digits or an empty text don't count.
  const texts = [' 👍 ❤️👍🏽 ', '👍 yes', '👍'.repeat(13), '12', ''];
  expect(texts.filter(isEmojiOnly)).toEqual([texts[0]]);
});
