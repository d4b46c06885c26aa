/*
 * Follows one Space from its first custom role to its deletion, with three people signed in at
 * once: Asha as `owner`, Bela as `moderator` and Chitra as `third`. Changes are made on one
 * person's screen or directly through `does`, and their effects are then expected on another's,
 * often without reloading. The order matters: the audit log at the end lists what the earlier
 * steps did, and the Space is deleted last.
 */
import { expect, test } from 'vitest';
import { P } from '@/spaces/model/permissions';
import { desktop, type Visitor } from '../visitor.ts';
import { member, signedIn, spaceOfTwo } from './channelScenes.ts';

const WIDE = { ...desktop, reducedMotion: 'reduce', colorScheme: 'dark' } as const;

test("an owner's changes to roles, rules and permissions apply at once and are in the audit log", async () => {
  const { asha, bela, spaceId, channelId, address } = await spaceOfTwo('community');
  const chitra = await member('Chitra');
  const { code } = await asha.does.createInvite(spaceId, { maxAgeSec: 0, maxUses: 0 });
  await chitra.does.acceptInvite(code);
  const [owner, moderator, third] = await Promise.all([
    signedIn(asha, WIDE),
    signedIn(bela),
    signedIn(chitra, WIDE),
  ]);
  const settings = `/space/${spaceId}/settings`;

  await owner.opensHalu(settings);
  await owner.sees('About this Space');
  await owner.presses('Roles');
  await owner.presses('Create role');
  await owner.fillsIn('Role name', 'Wardens');
  await owner.presses('Permissions');
  await owner.presses('Manage Roles');
  // Meanwhile, another admin changes the same role.
  const role = async (wanted: string) =>
    (await asha.does.getSnapshot(spaceId)).roles.find(({ name }) => name === wanted);
  // The server still knows the role as 'New role', because 'Wardens' has been typed but not saved.
  const { id: roleId = '' } = (await role('New role')) ?? {};
  await asha.does.updateRole(roleId, spaceId, { permissions: P.PIN_MESSAGES });
  // Waits until the other admin's change shows in the open editor, so that saving happens with
  // both changes present.
  await owner.page.getByRole('switch', { name: 'Pin Messages', checked: true }).waitFor();
  await owner.presses('Save changes');
  await owner.sees('Edit role: Wardens');
  // Neither change may erase the other: Pin Messages came from the other admin, and Manage Roles
  // from the unsaved edit.
  expect((await role('Wardens'))?.permissions).toBe(P.PIN_MESSAGES | P.MANAGE_ROLES);
  await owner.presses('Members (0)');
  await owner.presses('Add members');
  await owner.presses('Add Bela');
  await owner.sees('Members (1)');
  await owner.page.keyboard.press('Escape');

  await moderator.opensHalu(settings);
  await moderator.presses('Roles');
  await moderator.sees('Above your highest role');
  // Bela was just added to this role, and may look at it but not edit it. She can still create a
  // role, though not one that grants Ban Members.
  await moderator.presses('Edit role Wardens');
  await moderator.sees('you can view it but not change it');
  await moderator.presses('Back to roles');
  await moderator.presses('Create role');
  await moderator.presses('Permissions');
  expect(await moderator.page.getByRole('switch', { name: 'Ban Members' }).isDisabled()).toBe(true);
  await moderator.presses('Manage Roles');
  await moderator.presses('Save changes');
  await moderator.sees('Role saved');

  await owner.presses('Guardian');
  // Pressed twice in quick succession on purpose: the list below must hold exactly one rule, since
  // `toMatchObject` also compares the length of arrays.
  await owner.page
    .getByRole('group', { name: 'Block certain words' })
    .getByRole('button', { name: 'Set up' })
    .dblclick();
  // The empty entry between the commas is dropped and the spaces around words are trimmed, which
  // leaves two keywords.
  await owner.fillsIn('Blocked words', 'spam, , free money');
  await owner.presses('Save words');
  await expect
    .poll(() => asha.does.listGuardianRules(spaceId))
    .toMatchObject([{ keywords: ['spam', 'free money'] }]);
  await third.opensHalu(address);
  // The capital F shows that keywords match regardless of case.
  await third.page.locator('textarea').fill('Free money here');
  await third.page.keyboard.press('Enter');
  await third.sees('Blocked by Guardian');
  third.errors.length = 0;

  await third.opensHalu('/spaces');
  // Looked up anew at each use, so it can follow the channel as it disappears from Chitra's list
  // and returns.
  const walks = third.page.getByRole('button', { name: /^walks/ }).first();
  await walks.click();
  await third.page.getByPlaceholder(/walks/).waitFor();
  await owner.opensHalu(`/space/${spaceId}/channel-settings/${channelId}`);
  await owner.presses('Permissions');
  await chooses(owner, 'Send Messages', 'Deny');
  await third.sees('You don’t have permission to write here.');

  // On a slow connection, each tap comes before the response to the previous one.
  await owner.page.route('**/space_set_overwrite', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 400));
    await route.continue();
  });
  await owner.presses('Private channel');
  // Sent while 'Private channel' is still being saved. If it were built from the state before that
  // tap, it would undo the denied View Channel, so the check below expects both, along with the
  // earlier denial of Send Messages.
  await chooses(owner, 'Pin Messages', 'Allow');
  await walks.waitFor({ state: 'detached' });
  await asha
    .sees(spaceId, ({ channels }) =>
      channels.find(({ id }) => id === channelId)?.overwrites.find(({ id }) => id === spaceId),
    )
    .toMatchObject({ allow: P.PIN_MESSAGES, deny: P.SEND_MESSAGES | P.VIEW_CHANNEL });
  // Adding Chitra by name gives the channel back to her, although it stays private.
  await owner.presses('Add a role or member');
  await owner.presses('Chitra');
  await walks.waitFor();

  await owner.opensHalu(settings);
  await owner.presses('Audit log');
  // Each entry stems from a step above: creating Wardens, adding Bela to it, Chitra's blocked
  // message, and the channel permissions.
  for (const action of ['role create', 'member role update', 'guardian block', 'overwrite update'])
    await owner.sees(action);
  await owner.presses('Invites');
  await owner.sees(code);
  await owner.presses('Members');
  await owner.sees('Members · 3');
  await owner.presses('Delete Space');
  // The button that opened the dialog has the same name, so the last match is the one that
  // confirms.
  const confirm = owner.page.getByRole('button', { name: 'Delete Space' }).last();
  expect(await confirm.isDisabled()).toBe(true);
  await owner.fillsIn('Type the name of the Space to confirm', 'Valley');
  await confirm.click();
  // Bela still has the settings open and must learn of the deletion without navigating.
  await moderator.sees('This Space isn’t available');
});

/**
 * The states have the same names for every permission, so the radio button is sought within the
 * group of the given one.
 */
const chooses = ({ page }: Visitor, permission: string, state: string) =>
  page
    .getByRole('radiogroup', { name: permission, exact: true })
    .getByRole('radio', { name: state })
    .click();
