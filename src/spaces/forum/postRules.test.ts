/*
 * Toggles letters as tag ids. Removing `c` in the second case makes room for `f`.
 */
import { expect, test } from 'vitest';
import { withTagToggled } from './postRules';

test('a post keeps up to five tags in the chosen order, and a sixth only after removing one', () => {
  expect([...'edcbaf'].reduce(withTagToggled, [])).toEqual([...'edcba']);
  expect([...'edcbacf'].reduce(withTagToggled, [])).toEqual([...'edbaf']);
});
