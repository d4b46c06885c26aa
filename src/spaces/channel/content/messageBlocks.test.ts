import { expect, test } from 'vitest';
import { isEmojiOnly, messageBlocks } from './messageBlocks';

test('a block of code stands between paragraphs, without empty lines around it', () => {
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

test('only a few emoji by themselves are drawn large', () => {
  const texts = [' 👍 ❤️👍🏽 ', '👍 yes', '👍'.repeat(13), '12', ''];
  expect(texts.filter(isEmojiOnly)).toEqual([texts[0]]);
});
