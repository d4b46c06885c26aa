import { expect, test, vi } from 'vitest';
import { people } from '../test/person.ts';
import { desktop, idOf, phone, type Visitor, visitor } from './visitor.ts';

test('a new group gets a photo, a member who asks to join by link, another owner, and is deleted', async () => {
  const [asha, bela, chitra] = await threePeople();
  await startsGroup(asha, 'Hikers', bela);
  await bela.opensChat('Hikers');

  await asha.presses('Hikers, open profile');
  await asha.sees('Change photo');
  await picksPhoto(asha, () => asha.page.getByLabel('Change photo').first().click());
  await asha.sees('Remove photo');
  await bela.sees('asha changed the group photo');
  await asha.presses('Create invite link');
  await asha.presses('Needs admin approval');
  await asha.presses('Create and share');

  await chitra.opensHalu(await copiedLink(asha));
  await chitra.sees('An admin has to let you in');
  await expect.poll(() => widthOfImage(chitra, 'data:image/jpeg')).toBe(256);
  await chitra.presses('Ask to join');
  await chitra.sees('Request sent. An admin needs to approve it.');
  await chitra.presses('Back');
  await asha.sees(`@${chitra.username} · asked via an invite link`);
  await asha.presses('Approve');
  await chitra.opensChat('Hikers');
  await asha.presses('Reset');
  await asha.sees('Reset this link?');
  await asha.page.getByLabel('Reset', { exact: true }).last().click();
  await asha.sees('Reset · used 1 time');

  await asha.presses('Only admins can send messages');
  await bela.page.getByText('Only admins can send messages', { exact: true }).waitFor();
  expect(await bela.page.getByLabel('Start group call').count()).toBe(0);
  await asha.presses('bela');
  await asha.presses('Make admin');
  await bela.sees('Start group call');
  await bela.writes('Now I may');
  await chitra.sees('Now I may');

  await asha.presses('bela');
  await asha.presses('Transfer ownership');
  await asha.presses('Transfer');
  await asha.presses('Leave group');
  await asha.presses('Leave');
  await asha.sees('You left');
  await chitra.sees('Asha left');

  await bela.presses('Chat options');
  await bela.presses('Group info, admins and invite links');
  await bela.presses('Add members');
  await findsPerson(bela, asha);
  await bela.presses('Add 1 person');
  await asha.sees('bela added you');
  await bela.presses('Edit name and description');
  await bela.fillsIn('Group name', 'Climbers');
  await bela.presses('Save');
  await chitra.sees('Climbers, open profile');
  await bela.presses('Delete group');
  await bela.presses('Delete');
  await chitra.sees('This group has been deleted.');
});

test('public channels are found by search and private ones by link, and posts and reactions appear live', async () => {
  const [asha, bela, chitra] = await threePeople();
  await asha.presses('Channels');
  await startsChannel(asha, `Weather ${asha.username}`);
  await posts(asha, 'Rain tomorrow');

  await bela.presses('Channels');
  await bela.presses('Discover');
  await bela.fillsIn('Search public channels', asha.username);
  await bela.presses(`Weather ${asha.username}`);
  await bela.presses('Follow');
  await asha.sees('2 followers');
  await choosesOption(bela, 'Mute');
  await bela.sees('muted');
  await bela.presses('Add a reaction');
  await bela.presses('😢');
  await asha.presses('😢 1');
  await bela.sees('😢 2');
  await picksPhoto(asha, () => asha.presses('Add photo'));
  await asha.sees('Remove photo');
  await posts(asha, 'From the window');
  await expect.poll(() => widthOfImage(bela, 'halu-channel-media')).toBe(390);
  await asha.chooses('Delete update', 'Rain tomorrow');
  await asha.presses('Delete');
  await bela.page.getByText('Rain tomorrow').waitFor({ state: 'detached' });

  await choosesOption(asha, 'Admins');
  await findsPerson(asha, bela);
  await asha.sees('Remove');
  await asha.presses('Done');
  await posts(bela, 'Sun after all');
  await asha.sees('Sun after all');
  await choosesOption(asha, 'Delete channel');
  await asha.presses('Delete');
  await bela.sees('This channel was deleted.');

  await startsChannel(asha, `Family ${asha.username}`, 'Private channel');
  await choosesOption(asha, 'Edit channel');
  await asha.fillsIn('Description', 'Only for us');
  await asha.presses('Save');
  // Wait until the sheet has closed. Until then, it takes back the focus, and with it the typed
  // text.
  await asha.page.locator('[aria-modal=true]').waitFor({ state: 'detached' });
  await posts(asha, 'Dinner at eight');
  await choosesOption(asha, 'Share channel');
  const oldLink = await copiedLink(asha);
  await choosesOption(asha, 'Reset invite link');
  const reset = asha.page.waitForResponse(/rotate_channel_invite/);
  await asha.presses('Reset');
  await reset;
  await choosesOption(asha, 'Share channel');
  await chitra.opensHalu(oldLink);
  await chitra.sees("This invite link isn't valid.");
  await chitra.opensHalu(await copiedLink(asha));
  await chitra.sees('Only for us');
  await chitra.presses('Follow channel');
  await chitra.sees('Dinner at eight');
  await choosesOption(chitra, 'Unfollow');
  await chitra.sees('No channels yet');
  await chitra.opensHalu('/channels/cut-sho');
  await chitra.sees('This channel isn’t available.');
});

test('members of a group that is added to a community can join its other groups', async () => {
  const [asha, bela, chitra] = await threePeople();
  await startsGroup(bela, 'Hikers', asha);
  await bela.presses('Channels');
  await bela.presses('Communities');
  await bela.sees('No communities yet');
  await bela.page.getByLabel('New community').first().click();
  await bela.fillsIn('Name', 'Valley');
  await bela.presses('Create community');
  await bela.presses('Create a group');
  await bela.fillsIn('Group name', 'Cooks');
  await bela.presses('Create');
  await bela.sees('Cooks, open profile');
  await opensValley(bela);
  await bela.presses('Add an existing group');
  await bela.presses('Hikers');
  await bela.sees('Community · 2 members');

  await asha.sees('Valley');
  await asha.opensChat('Hikers');
  await asha.presses('Hikers, open profile');
  await asha.presses('Part of a community');
  await asha.presses('Join');
  await asha.sees('Cooks, open profile');
  await asha.presses('Back');
  // This opens the same chat again, above itself. All screens below must still work on the way
  // back.
  await asha.presses('Hikers');
  for (const text of ['Hikers, open profile', 'Community options', 'Part of a community']) {
    await asha.page.getByLabel(text).filter({ visible: true }).waitFor();
    await asha.presses('Back');
  }

  await bela.presses('Community options');
  await bela.presses('Invite people');
  await chitra.opensHalu(await copiedLink(bela));
  await chitra.presses('Join group');
  await chitra.sees('Only admins can send messages');
  await bela.sees('Community · 3 members');
  await bela.presses('Community options');
  await bela.presses('Members');
  await bela.presses('Remove chitra');
  await bela.presses('Remove');
  await bela.sees('Members · 2');
  await bela.presses('Done');
  await bela.presses('Hikers');
  await bela.sees('Hikers, open profile');
  await bela.fillsIn('Message', 'Welcome');
  await asha.sees('typing');

  await asha.presses('Hikers, open profile');
  await asha.presses('Part of a community');
  await asha.presses('Community options');
  await asha.presses('Leave community');
  await asha.presses('Leave');
  await asha.sees('Group info');
  await opensValley(bela);
  await bela.sees('Community · 1 member');
  await bela.presses('Remove Cooks');
  await bela.presses('Remove');
  await bela.sees('1 group');
  await bela.presses('Community options');
  await bela.presses('Delete community');
  await bela.presses('Delete');
  await bela.sees('No communities yet');
});

test('an invite link asks people who are signed out to sign in first', async () => {
  const dev = await visitor('dev');
  await dev.opensHalu(`/join/${'a'.repeat(22)}`);
  await dev.sees('Sign in first');
  await dev.presses('Sign in');
  await dev.sees('Create an account');
});

function threePeople() {
  const signedUp = async (name: string, screen: typeof phone) => {
    const person = await visitor(name, { ...screen, permissions: ['clipboard-write'] });
    await person.signsUp();
    return person;
  };
  return Promise.all([
    signedUp('asha', phone),
    signedUp('bela', { ...desktop, colorScheme: 'dark' }),
    signedUp('chitra', phone),
  ]);
}

async function startsGroup(who: Visitor, name: string, other: Visitor) {
  await who.presses('New group');
  await who.fillsIn('Group name', name);
  await findsPerson(who, other);
  await who.presses('Create');
  await who.sees(`${name}, open profile`);
}

/**
 * Retries the search, because new accounts are found only after their browser has published its
 * keys.
 */
async function findsPerson(who: Visitor, other: Visitor) {
  const found = who.page.getByText(`@${other.username}`, { exact: true }).filter({ visible: true });
  await vi.waitFor(async () => {
    await who.fillsIn('Search by name or @username', '');
    await who.fillsIn('Search by name or @username', `@${other.username}`);
    await found.waitFor({ timeout: 2000 });
  }, 20_000);
  await found.click();
}

async function opensValley(who: Visitor) {
  for (const label of ['Channels', 'Communities', 'Valley']) await who.presses(label);
}

async function startsChannel(who: Visitor, name: string, ...switches: string[]) {
  await who.presses('New channel');
  await who.fillsIn('Name', name);
  await who.sees('This handle is free');
  for (const label of switches) await who.presses(label);
  await who.presses('Create channel');
  await who.sees('No updates yet');
}

test('a group photo with huge dimensions stays hidden, because drawing it would fill the memory', async () => {
  const [asha, [bela]] = await Promise.all([visitor('asha'), people('bela')]);
  const clip = { x: 0, y: 0, width: 16, height: 16 };
  const picture = await asha.page.screenshot({ type: 'jpeg', clip });
  await asha.signsUp();
  const group = await bela.startsGroup('Hikers', { id: await idOf(asha, bela) });
  // Position of the height in the JPEG's header, followed by the width.
  const size = picture.indexOf(Buffer.from([0xff, 0xc0])) + 5;
  for (const place of [size, size + 2]) picture.writeUInt16BE(22_000, place);
  const avatarData = `data:image/jpeg;base64,${picture.toString('base64')}`;
  await bela.phone.app.groupRepository.updateInfo(group, { avatarData });
  await asha.opensChat('Hikers');
  await asha.presses('Hikers, open profile');
  await expect.poll(() => widthOfImage(asha, 'data:image/jpeg')).toBe(22_000);
  expect(await asha.page.locator('img[src*="data:image/jpeg"]').isVisible()).toBe(false);
});

async function posts(who: Visitor, text: string) {
  await who.fillsIn('Write an update', text);
  await who.presses('Post update');
  await who.page.getByRole('article').filter({ hasText: text }).waitFor();
}

async function choosesOption(who: Visitor, option: string) {
  await who.presses('Channel options');
  await who.presses(option);
}

async function picksPhoto({ page }: Visitor, openPicker: () => Promise<void>) {
  const buffer = await page.screenshot({ type: 'jpeg' });
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), openPicker()]);
  await chooser.setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer });
}

const widthOfImage = ({ page }: Visitor, address: string) =>
  page.locator(`img[src*="${address}"]`).evaluate((image: HTMLImageElement) => image.naturalWidth);

/** Path of the invite link, which the app copies and shows because this browser cannot share it. */
async function copiedLink(who: Visitor): Promise<string> {
  await who.sees('Link copied');
  const link = new URL(await who.page.getByText(/^http.*\/join\//).innerText());
  expect(link.origin).toBe(new URL(who.page.url()).origin);
  await who.presses('Got it');
  return link.pathname;
}
