/*
 * Checks the wording of ages, remaining times and audiences, and the daily change of question,
 * with fixed times instead of the clock.
 */
import { expect, test } from 'vitest';
import { t } from '@/i18n/translate';
import { DEFAULT_PRIVACY } from './audience/audienceRules';
import { audienceText, storyAge, storyTimeLeft, todaysPrompt } from './storyTexts';

const TIME = '2026-03-01T12:00:00.000Z';
const secondsLater = (seconds: number) => Date.parse(TIME) + seconds * 1000;

// 86,370 seconds are 1439.5 minutes. The age rounds down to 23 hours, while the time left rounds
// up to 24 hours and is capped at 23.
test.each([
  [-5, 'Just now', 'expired'],
  [59, 'Just now', '1 min left'],
  [59 * 60, '59 min ago', '59 min left'],
  [3599, '59 min ago', '1 h left'],
  [86_370, '23 h ago', '23 h left'],
])(
  'a story that is %i seconds old reads "%s", and with as many seconds left it reads "%s"',
  (seconds, age, left) => {
    expect(storyAge(t, TIME, secondsLater(seconds))).toBe(age);
    expect(storyTimeLeft(t, TIME, secondsLater(-seconds))).toBe(left);
  },
);

test.each([
  ['contacts', 'My contacts · 3 people'],
  ['contacts_except', 'My contacts except 2 · 2 people'],
  ['only', 'Only selected · 1 person'],
] as const)('the audience "%s" counts only current contacts', (audience, line) => {
  // Without "asha", who is the person, and the repeated "bela", three contacts remain. Excluding
  // "bela" leaves two, and selecting "dev" leaves one.
  const lists = { exceptUserIds: ['bela', 'former'], onlyUserIds: ['dev', 'former'] };
  const contacts = ['asha', 'bela', 'bela', 'chandra', 'dev'];
  expect(audienceText(t, contacts, { ...DEFAULT_PRIVACY, ...lists, audience }, 'asha')).toBe(line);
});

test("the question of the day changes at midnight in the person's time zone", () => {
  // Months count from 0, so 2 is March.
  const on = (day: number, hour: number) => todaysPrompt(t, new Date(2026, 2, day, hour).getTime());
  expect(on(1, 0)).toBe(on(1, 23));
  expect(on(2, 0)).not.toBe(on(1, 23));
});
