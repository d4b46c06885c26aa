/*
 * Runs several people's apps side by side and checks which notices, messages and settings each of
 * them ends up with. In each test, people change a group through their own group repository, and
 * the test then waits until the chats or lists of the others show the result. Networks are cut and
 * apps restarted in between, to check that events missed on the way are caught up. Expected lines
 * are worded from the reader's side, so one event reads "You renamed..." for the person who did it
 * and "asha renamed..." for another member.
 */
import { expect, test } from 'vitest';
import { offline, online } from '../../test/network';
import { type Person, people } from '../../test/person';
import { expectWarnings } from '../../test/warnings';
import type { GroupSettings } from './groupSettings';

/** Opens the group's chat, and collects the group settings that it receives. */
async function opens(person: Person, group: string) {
  // The same array is returned and goes on growing after this function ends, so tests poll it
  // instead of reading it once.
  const settings: (GroupSettings | null)[] = [];
  await person.opens(group);
  const leave = person.phone.app.followGroup(group, (loaded) => settings.push(loaded));
  return { settings, leave };
}

const groups = ({ phone }: Person) => phone.app.groupRepository;

test('every member sees group events between the messages, also those that happened while they were offline', async () => {
  const [asha, bela, chandra] = await people('asha', 'bela', 'chandra');
  const group = await asha.startsGroup('Hikers', bela);
  await bela.seesInList(group, { groupName: 'Hikers' });
  await opens(asha, group);
  await opens(bela, group);
  await asha.sends(group, 'hello');
  await groups(asha).addMembers(group, [chandra.id]);
  await bela.sees(group, 'asha created the group', 'hello', 'asha added chandra');

  // A rename, a message and a promotion happen in this order while bela is offline. Afterwards the
  // message must stand between the two notices, not before or after both.
  bela.phone.setNetwork(offline);
  await groups(asha).updateInfo(group, { name: 'Climbers' });
  await asha.sends(group, 'a new name');
  await groups(asha).setRole(group, chandra.id, 'admin');
  bela.phone.setNetwork(online);
  const since = [
    'asha renamed the group to "Climbers"',
    'a new name',
    'asha made chandra an admin',
  ];
  await bela.sees(group, 'asha created the group', 'hello', 'asha added chandra', ...since);
  await asha.sees(
    group,
    'You created the group',
    'hello',
    'You added chandra',
    'You renamed the group to "Climbers"',
    'a new name',
    'You made chandra an admin',
  );

  // Chandra was added after "hello", so the chat starts with "asha added you". The slice keeps the
  // rename and the message, and drops the promotion because it is worded differently for the
  // person promoted.
  await chandra.seesInList(group, { groupName: 'Climbers' });
  await opens(chandra, group);
  await chandra.sees(group, 'asha added you', ...since.slice(0, 2), 'asha made you an admin');
});

test('an open group is notified at once when only admins may write and when it is deleted', async () => {
  expectWarnings(/send failed: Only admins/, /send failed: This group has been deleted/);
  const [asha, bela] = await people('asha', 'bela');
  const group = await asha.startsGroup('Hikers', bela);
  const { settings } = await opens(bela, group);
  const onlyAdmins = () => settings.map((loaded) => loaded?.onlyAdminsSend);
  // The first settings must arrive before the change below. Otherwise a single late read could
  // already contain true, and the test would pass without any live notification.
  await expect.poll(onlyAdmins).toContain(false);
  await groups(asha).setPermissions(group, { onlyAdminsSend: true });
  await expect.poll(() => onlyAdmins().at(-1)).toBe(true);
  expect((await bela.sends(group, 'may I?')).status).toBe('failed');

  await groups(asha).deleteGroup(group);
  await expect.poll(() => settings.at(-1)?.deletedAt).toEqual(expect.any(String));
  // Asha deleted the group and was its creator, but sending fails for her too.
  expect((await asha.sends(group, 'anybody here?')).status).toBe('failed');
});

test('removed members keep the chat as it was, until they delete it or are added again', async () => {
  const [asha, bela, chandra] = await people('asha', 'bela', 'chandra');
  const tablet = await bela.takesTablet();
  const group = await asha.startsGroup('Hikers', bela, chandra);
  await asha.sends(group, 'hello');
  for (const device of [bela, tablet])
    await device.seesInList(group, { lastMessage: { content: 'hello' } });
  // The phone learns of the removal while connected, the tablet only after reconnecting. Both must
  // reach the same state, and neither may show "between us", which was sent after the removal.
  tablet.phone.setNetwork(offline);
  await groups(asha).removeMember(group, bela.id);
  await asha.sends(group, 'between us');
  tablet.phone.setNetwork(online);
  const seen = ['asha created the group', 'hello', 'asha removed you'];
  for (const device of [bela, tablet]) {
    const line = { content: 'asha removed you' };
    await device.seesInList(group, { hasLeft: true, members: [], lastMessage: line });
    await device.opens(group);
    await device.sees(group, ...seen);
    // Opening the chat again after a restart must neither lose the removal notice nor add it
    // twice.
    await device.restarts();
    device.startsApp();
    await device.opens(group);
    await device.sees(group, ...seen);
  }

  // Only the tablet clears its chat. Loading the list again must not bring it back, neither on the
  // screen nor in the database, while the phone keeps its lines.
  await tablet.messages.clearLocalHistory(group);
  await expect.poll(() => tablet.chats.conversations).toEqual([]);
  await tablet.chats.load();
  expect(await tablet.phone.app.databaseService.getCachedConversations()).toEqual([]);

  await groups(asha).addMembers(group, [bela.id]);
  await asha.sends(group, 'welcome back');
  await bela.sees(group, ...seen, 'asha added you', 'welcome back');
  await tablet.seesInList(group, { lastMessage: { content: 'welcome back' } });
  expect((await bela.sends(group, 'thanks')).status).toBe('sent');
});

test.for([
  ['at once', false],
  ['at the next start', true],
] as const)(
  'a member who is removed before opening the group sees the notice %s',
  async ([, isCut]) => {
    const [asha, bela] = await people('asha', 'bela');
    const group = await asha.startsGroup('Hikers', bela);
    await bela.seesInList(group, { groupName: 'Hikers' });
    // Counts the dropped answers. The request itself goes through first; the increment is never
    // zero, so each answer from a group_events address is replaced by the offline result.
    let lost = 0;
    if (isCut)
      bela.phone.setNetwork(async (send) => {
        const answer = await send();
        return answer.url.includes('group_events') && ++lost ? offline(send) : answer;
      });
    await groups(asha).removeMember(group, bela.id);
    if (isCut) {
      // The sync must have failed before the restart, so that only the sync at the next start can
      // add the notice.
      await expect.poll(() => lost).toBe(1);
      await bela.restarts();
      bela.phone.setNetwork(online);
      bela.startsApp();
    }
    await bela.seesInList(group, { hasLeft: true, lastMessage: { content: 'asha removed you' } });
  },
);

test('cleared group notices do not come back, and another account on the device has its own', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const group = await asha.startsGroup('Hikers', bela);
  await groups(asha).updateInfo(group, { name: 'Climbers' });
  const visit = async (person: Person) => (await opens(person, group)).leave;
  const leave = await visit(asha);
  await asha.sees(group, 'You created the group', 'You renamed the group to "Climbers"');
  // The first two notices were already synced, so only the later rename may appear after clearing.
  await asha.messages.clearLocalHistory(group);
  await groups(asha).updateInfo(group, { name: 'Hikers' });
  await asha.sees(group, 'You renamed the group to "Hikers"');
  leave();

  await asha.restarts();
  asha.startsApp();
  // This change happens before the chat is opened again, so opening it has to fetch the event.
  await groups(asha).updateInfo(group, { description: 'Rocks' });
  await visit(asha);
  const left = ['You renamed the group to "Hikers"', 'You changed the group description'];
  await asha.sees(group, ...left);

  // Bela's account on the same device has its own database without a stored sync time. It
  // therefore gets all four events, including those that asha cleared, in bela's wording.
  await asha.account.logout();
  await asha.account.login(bela.email, bela.password);
  asha.startsApp();
  await visit(asha);
  await asha.sees(
    group,
    'asha created the group',
    'asha renamed the group to "Climbers"',
    'asha renamed the group to "Hikers"',
    'asha changed the group description',
  );
});
