/*
 * Registers the tests of who may create, edit, order, delete and hand out roles, and who may
 * change nicknames. Each test builds its own community from `meet`, so no state passes between
 * them. Actors send operations through `does`, refusals are compared with their exact sentence,
 * and results are awaited through `sees`, because a change reaches a store as an event that may
 * come after the response.
 */
import { expect, test } from 'vitest';
import { MODERATOR_PRESET, NONE, P } from '../../model/permissions';
import type { SpaceData } from '../../state/spacesState';
import type { RolePatch } from '../spacesBackend';
import { community, expectRefusals, type Meet, spaceOf } from './cast';

export function roleScenarios(meet: Meet): void {
  /** Creates a community whose moderators may manage roles. */
  async function managedCommunity() {
    const cast = await community(meet);
    const { owner, mod, spaceId, role } = cast;
    // The patch holds the complete permission set. With `P.MANAGE_ROLES` alone, moderators would
    // lose the rest of their preset.
    await owner.does.updateRole(role('Moderator').id, spaceId, {
      permissions: MODERATOR_PRESET | P.MANAGE_ROLES,
    });
    await mod.starts();
    return cast;
  }

  test('a plain member cannot change roles, or nicknames except their own', async () => {
    const { mod, member, stranger, spaceId, role } = await community(meet);
    const { does } = member;
    const verified = role('Verified').id;
    await expectRefusals([
      [() => does.createRole(spaceId, {}), 'You need the Manage Roles permission.'],
      [
        () => does.updateRole(spaceId, spaceId, { permissions: NONE }),
        'You need the Manage Roles permission.',
      ],
      [
        () => does.updateRole(verified, spaceId, { selfAssignable: true }),
        'You can only edit roles below your highest role.',
      ],
      [
        () => does.deleteRole(verified, spaceId),
        'You can only delete roles below your highest role.',
      ],
      [() => does.reorderRoles(spaceId, []), 'You need the Manage Roles permission.'],
      [
        () => does.setMemberRoles(spaceId, member.id, [verified]),
        "You can't assign or remove Verified.",
      ],
      [() => does.setMemberRoles(spaceId, mod.id, []), "You can't assign or remove Moderator."],
      [() => does.setNickname(spaceId, mod.id, 'Boss'), "You can't change this member's nickname."],
      [() => stranger.does.setMemberRoles(spaceId, member.id, []), 'Member not found'],
      [() => stranger.does.setNickname(spaceId, stranger.id, 'Guest'), 'Member not found'],
    ]);
  });

  test('people who manage roles can only change lower roles, and only grant permissions that they have', async () => {
    const { mod, member, spaceId, role } = await managedCommunity();
    const [admin, own, verified] = [role('Admin').id, role('Moderator').id, role('Verified').id];
    const { does } = mod;
    // `own` is the moderator's highest role, so it is as far out of reach as Admin. The refused
    // order would put Verified above it.
    await expectRefusals([
      [
        () => does.updateRole(own, spaceId, { name: 'Boss' }),
        'You can only edit roles below your highest role.',
      ],
      [() => does.deleteRole(own, spaceId), 'You can only delete roles below your highest role.'],
      [() => does.deleteRole(spaceId, spaceId), "@everyone can't be deleted."],
      [
        () => does.updateRole(verified, spaceId, { permissions: P.ADMINISTRATOR }),
        "You can't change permissions you don't have yourself.",
      ],
      [
        () => does.updateRole(spaceId, spaceId, { permissions: P.ADMINISTRATOR }),
        "You can't change permissions you don't have yourself.",
      ],
      [
        () => does.reorderRoles(spaceId, [admin, verified, own]),
        "You can't move roles at or above your highest role.",
      ],
      [
        () => does.setMemberRoles(spaceId, member.id, [own]),
        "You can't assign or remove Moderator.",
      ],
      [
        () => does.setMemberRoles(spaceId, mod.id, [own, admin]),
        "You can't assign or remove Admin.",
      ],
    ]);

    // The cast is needed because `position` is not a patch key. Creating drops a permission that
    // the creator can't grant, where `updateRole` refuses it.
    const made = await does.createRole(spaceId, {
      permissions: P.ADMINISTRATOR,
      position: 9,
    } as RolePatch);
    // Position 2 is right below Moderator, which ends up at 3, and above Verified at 1. The 9 has
    // no effect.
    expect(made).toMatchObject({ name: 'new role', permissions: NONE, position: 2 });
    await does.updateRole(made.id, spaceId, {
      name: 'Helper',
      permissions: P.PIN_MESSAGES,
      position: 9,
    } as RolePatch);
    await mod
      .sees(spaceId, ranking)
      .toEqual(['4 Admin', '3 Moderator', '2 Helper', '1 Verified', '0 @everyone']);
    // Allowed because Admin and Moderator keep their places. Only the two roles below them swap:
    // Verified goes from 1 to 2, Helper from 2 to 1.
    await does.reorderRoles(spaceId, [admin, own, verified, made.id]);
    await mod
      .sees(spaceId, ranking)
      .toEqual(['4 Admin', '3 Moderator', '2 Verified', '1 Helper', '0 @everyone']);
  });

  test('a role keeps permissions that its editor lacks, and @everyone keeps its name', async () => {
    const { owner, mod, spaceId, role } = await managedCommunity();
    const { id } = role('Verified');
    await owner.does.updateRole(id, spaceId, { permissions: P.BAN_MEMBERS });
    // Only bits that change are checked against the editor. `BAN_MEMBERS` is set before and after,
    // so just `BYPASS_SLOWMODE` has to be the moderator's own.
    await mod.does.updateRole(id, spaceId, { permissions: P.BAN_MEMBERS | P.BYPASS_SLOWMODE });
    // Name and color are dropped here without a refusal, while the permissions in the same patch
    // still apply.
    await mod.does.updateRole(spaceId, spaceId, {
      name: 'folk',
      color: 255,
      permissions: P.VIEW_CHANNEL,
    });

    const roleOf = (roleId: string) =>
      mod.sees(spaceId, ({ roles }) => roles.find((other) => other.id === roleId));
    await roleOf(id).toMatchObject({ permissions: P.BAN_MEMBERS | P.BYPASS_SLOWMODE });
    await roleOf(spaceId).toMatchObject({
      name: '@everyone',
      color: 0,
      permissions: P.VIEW_CHANNEL,
    });
  });

  test('two roles never have the same position, and a deleted role is removed everywhere', async () => {
    const { owner, mod, spaceId, role, channel } = await community(meet);
    const elsewhere = await spaceOf(owner, 'gaming');
    await owner.does.createRole(spaceId, { name: ' Elder ' });
    // The order comes from a screen that does not know the new role yet.
    const stale = [role('Verified'), elsewhere.role('Member'), role('Admin'), role('Moderator')];
    // The foreign role must be skipped and Elder must still get a place. Elder stays on top at 4,
    // and the three known roles fill 3, 2 and 1 in the order sent.
    await owner.does.reorderRoles(
      spaceId,
      stale.map(({ id }) => id),
    );
    await owner
      .sees(spaceId, ranking)
      .toEqual(['4 Elder', '3 Verified', '2 Admin', '1 Moderator', '0 @everyone']);

    await owner.does.deleteRole(role('Moderator').id, spaceId);
    await owner.sees(spaceId, ranking).toEqual(['3 Elder', '2 Verified', '1 Admin', '0 @everyone']);
    await owner.sees(spaceId, memberOf(mod)).toMatchObject({ roleIds: [] });
    // `toMatchObject` also compares array lengths, so this fails if the overwrite of the deleted
    // role is still there.
    await owner.seesChannel(channel('mod-chat')).toMatchObject({ overwrites: [{ id: spaceId }] });
  });

  test('a member can take a self-assignable role, and sees its channels at once', async () => {
    const { owner, mod, member, spaceId, role } = await community(meet);
    const elsewhere = await spaceOf(owner, 'gaming');
    const { id } = role('Verified');
    await owner.does.updateRole(id, spaceId, { selfAssignable: true });
    const club = await owner.does.createChannel({
      spaceId,
      type: 'text',
      name: 'club',
      isPrivate: true,
      allowRoleIds: [id],
    });

    await member.does.setMemberRoles(spaceId, member.id, [
      id,
      id,
      spaceId,
      elsewhere.role('Admin').id,
    ]);
    await member.sees(spaceId, memberOf(member)).toMatchObject({ roleIds: [id] });
    await member.seesChannel(club).toBeDefined();
    // Self-assignable covers only a person's own roles. Without Manage Roles, a moderator can't
    // take the role from someone else.
    await expectRefusals([
      [
        () => mod.does.setMemberRoles(spaceId, member.id, []),
        "You can't assign or remove Verified.",
      ],
    ]);
  });

  test('a nickname can be changed by the member, or by a moderator who ranks above them', async () => {
    const { owner, mod, member, spaceId } = await community(meet);
    await member.does.setNickname(spaceId, member.id, ' Moon ');
    await member.sees(spaceId, memberOf(member)).toMatchObject({ nickname: 'Moon' });
    await mod.does.setNickname(spaceId, member.id, ' ');
    // Takes Change Nickname away from plain members, so it has to come after the member's first
    // rename.
    await owner.does.updateRole(spaceId, spaceId, { permissions: P.VIEW_CHANNEL });
    await member.starts();
    await member.sees(spaceId, memberOf(member)).toMatchObject({ nickname: null });
    await expectRefusals([
      [
        () => member.does.setNickname(spaceId, member.id, 'Moon'),
        'You need the Change Nickname permission.',
      ],
      [
        () => mod.does.setNickname(spaceId, owner.id, 'Moon'),
        "You can't change this member's nickname.",
      ],
    ]);
  });
}

/**
 * Lists roles from the highest position down. The sort compares text, so it fits positions of one
 * digit: "10 A" would land below "9 B".
 */
const ranking = ({ roles }: SpaceData) =>
  roles
    .map(({ position, name }) => `${position} ${name}`)
    .sort()
    .reverse();

/**
 * Gives undefined while the person is not a member, so the expectation fails without the selector
 * throwing.
 */
const memberOf =
  ({ id }: { id: string }) =>
  ({ members }: SpaceData) =>
    members.find(({ userId }) => userId === id);
