import { expect, test } from 'vitest';
import { cutText } from './cutText';

test.each(['😀', '👍🏽', '👩‍👩‍👧', '❤️', '🇮🇳', '1️⃣', 'e\u0301', 'क्षि', 'ক্তি', 'கொ', 'క్కు'])(
  '%s is never split',
  (character) => {
    const text = `a${character.repeat(3)}`;
    for (let length = 1; length <= text.length; length++)
      expect(cutText(text, length)).toBe(`a${character.repeat((length - 1) / character.length)}`);
  },
);
