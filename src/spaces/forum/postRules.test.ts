import { expect, test } from 'vitest';
import { withTagToggled } from './postRules';

test('a post takes five tags in the order of choosing, and a sixth only in place of another', () => {
  expect([...'edcbaf'].reduce(withTagToggled, [])).toEqual([...'edcba']);
  expect([...'edcbacf'].reduce(withTagToggled, [])).toEqual([...'edbaf']);
});
