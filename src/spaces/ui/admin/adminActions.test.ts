/*
 * Tests that overlapping edits of a guardian rule build on each other, and how typed role icons
 * are cut. The store's `run` is replaced by one that uses a small backend in memory.
 */
import { expect, test, vi } from 'vitest';
import { toggled } from '@/core/toggled';
import type { SpacesBackend } from '../../backend/spacesBackend';
import { useSpacesStore } from '../../backend/store/spacesStore';
import type { GuardianRule } from '../../model/guardian';
import { changeRule } from './adminActions';
import { roleIconOf } from './adminRules';

test('quick presses and a failed load make one rule, on which each builds', async () => {
  // Keyed by id, so two presses that each made a rule of their own would leave two entries and
  // fail the test.
  const rules = new Map<string, GuardianRule>();
  const backend = {
    listGuardianRules: vi.fn(async () => [...rules.values()]),
    saveGuardianRule: async (rule: GuardianRule) => void rules.set(rule.id, rule),
  };
  useSpacesStore.setState({
    run: (operation) => operation(backend as unknown as SpacesBackend).catch(() => undefined),
  });
  const exempts = (id: string) =>
    changeRule(
      { spaceId: 'valley', kind: 'links', name: 'Links' },
      (now) => ({ exemptRoleIds: toggled(now.exemptRoleIds, id) }),
      '',
    );

  await Promise.all([exempts('cooks'), exempts('guides')]);
  // The third press can't load the rules and must save nothing, so 'drivers' is missing below.
  backend.listGuardianRules.mockRejectedValueOnce(new Error('offline'));
  await exempts('drivers');
  expect([...rules.values()]).toMatchObject([{ exemptRoleIds: ['cooks', 'guides'] }]);
});

// The family is one emoji joined from three, so it gives null instead of its first person.
test.each([
  ['a😀😀', 'a😀'],
  ['👨‍👩‍👧', null],
  ['', null],
])('the icon of a role is never half an emoji: %s', (typed, icon) => {
  expect(roleIconOf(typed)).toBe(icon);
});
