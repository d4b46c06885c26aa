/*
 * Checks that quick or repeated admin changes don't overwrite each other. The first test runs the
 * real store on a local backend whose events are late; the next two replace the store's run
 * function, so that calls can fail on demand. The last one checks how a typed role icon is
 * shortened.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { toggled } from '@/core/toggled';
import { seed } from '../backend/local/demo/seed';
import { createLocalSpacesBackend } from '../backend/local/localSpacesBackend';
import type { RolePatch, SpacesBackend } from '../backend/spacesBackend';
import type { GuardianRule } from '../model/guardian';
import { rankedRoles } from '../model/permissionRules';
import type { SpaceRole } from '../model/space';
import { dataOf, memberOf } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { spaceUserOf } from '../state/startSpaces';
import { changeRule, createRole, moveRole, setHoldsRole } from './adminActions';
import { roleIconOf } from './adminRules';

const store = useSpacesStore.getState;

test("quick changes of roles are all kept, even if the store is updated after the server's response", async () => {
  const backend = createLocalSpacesBackend({ load: async (id) => seed(id), save() {} });
  await store().init(spaceUserOf({ id: 'me', email: 'asha@halu.test' }), () => ({
    ...backend,
    // Passes events on 20 ms late, so a response arrives before the store knows of the change.
    // Without waiting for the store, the next change would start from old data.
    subscribe: (hear) => backend.subscribe((event) => void setTimeout(hear, 20, event)),
  }));
  onTestFinished(() => store().teardown());
  const { id: spaceId } = await backend.createSpace({
    name: 'Valley',
    mode: 'community',
    templateId: 'community',
  });
  // Reads the store anew on each call, because a value kept from before would not show later
  // changes.
  const data = () => dataOf(store(), spaceId);
  await expect.poll(() => data().loaded).toBe(true);
  // The defaults run only if a role is missing, so a template with fewer than three roles fails
  // here with a clear error.
  const [
    admin = expect.unreachable(),
    moderator = expect.unreachable(),
    verified = expect.unreachable(),
  ] = rankedRoles(data().roles);
  const me = { spaceId, userId: 'me' };

  // All six start without waiting for each other. The moves share one queue and the member changes
  // another. Verified goes from third place to second and then first, and the third move finds no
  // place above it.
  await Promise.all([
    moveRole(verified, -1),
    moveRole(verified, -1),
    moveRole(verified, -1),
    setHoldsRole(me, moderator.id, true),
    setHoldsRole(me, verified.id, true),
    setHoldsRole(me, admin.id, false),
  ]);
  expect(rankedRoles(data().roles).map(({ name }) => name)).toEqual([
    'Verified',
    'Admin',
    'Moderator',
  ]);
  // A role is added at the end of the list, so moderator comes before verified, and admin is gone.
  expect(memberOf(data(), 'me')?.roleIds).toEqual([moderator.id, verified.id]);
});

test('quick changes of a rule are all kept in one rule, and a failed load adds no second one', async () => {
  const rules = new Map<string, GuardianRule>();
  const backend = {
    listGuardianRules: vi.fn(async () => [...rules.values()]),
    saveGuardianRule: async (rule: GuardianRule) => void rules.set(rule.id, rule),
  };
  // Turns a failure into undefined, so a failed operation doesn't reject the test's own await.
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
  // Only the next load fails. changeRule must stop there: treating the failure as an empty list
  // would save a second rule with a new id.
  backend.listGuardianRules.mockRejectedValueOnce(new Error('offline'));
  await exempts('drivers');
  // The expected array has one entry, so a second rule would fail the test, as would a missing
  // cooks or an added drivers.
  expect([...rules.values()]).toMatchObject([{ exemptRoleIds: ['cooks', 'guides'] }]);
});

test('retrying to create a role keeps its colour, by which the server recognises the retry', async () => {
  // Every call picks another colour.
  let drawn = 0;
  vi.spyOn(Math, 'random').mockImplementation(() => (drawn++ % 10) / 10);
  const create = vi.fn(async (_: string, role: RolePatch) => role as SpaceRole);
  useSpacesStore.setState({
    run: (operation) => operation(Object({ createRole: create })).catch(() => undefined),
  });
  // Only the first of the three calls fails. The second is therefore the retry, and the third asks
  // for a further role.
  create.mockRejectedValueOnce(new Error('offline'));
  for (let i = 0; i < 3; i++) await createRole('valley', 'New role');
  const [lost, retried, another] = create.mock.calls.map(([, role]) => role);
  expect(retried).toEqual(lost);
  expect(another).not.toEqual(lost);
});

// An emoji such as 😀 takes two UTF-16 units, so cutting by length can split it. The family is one
// visible emoji made of several joined ones, and it has to give null and not a part of itself.
test.each([
  ['a😀😀', 'a😀'],
  ['👨‍👩‍👧', null],
  ['', null],
])("a role's icon never ends with half an emoji: %s", (typed, icon) => {
  expect(roleIconOf(typed)).toBe(icon);
});
