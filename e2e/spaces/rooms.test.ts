/*
 * Sets a moderator and a member against each other in voice rooms, on a stage, in the member list,
 * and among the posts and files of a private space. twoInBrowsers prepares a new space for each
 * test and returns both browsers together with the scene, whose clients can act without the
 * screen. What one person does is then awaited in the other's browser. A check that reads the page
 * just once relies on the wait before it.
 */
import { readFileSync } from 'node:fs';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import type { SpaceChannelType } from '@/spaces/model/channel';
import type { SpaceMode } from '@/spaces/model/space';
import { desktop, type Visitor } from '../visitor.ts';
import { signedIn, spaceOfTwo } from './channelScenes.ts';

const PICTURE = readFileSync('assets/icon.png');

/** Opens a new space in two browsers. Asha owns it and has a wide window, and Bela has a phone. */
async function twoInBrowsers(mode: SpaceMode) {
  const scene = await spaceOfTwo(mode);
  const [asha, bela] = await Promise.all([signedIn(scene.asha, desktop), signedIn(scene.bela)]);
  const { channels } = await scene.asha.does.getSnapshot(scene.spaceId);
  // Looks in a snapshot taken at the start, so it finds the first channel of that type that the
  // space came with, not one added later.
  const idOf = (wanted: SpaceChannelType) => channels.find(({ type }) => type === wanted)?.id ?? '';
  const bothOpen = (end: string) =>
    Promise.all(
      [asha, bela].map((somebody) => somebody.opensHalu(`/space/${scene.spaceId}/${end}`)),
    );
  return { scene, asha, bela, idOf, bothOpen };
}

/**
 * `exact` applies to strings only. A regular expression is matched as written, so /^Bela/ also
 * finds labels that go on after the name.
 */
const button = ({ page }: Visitor, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true });
/**
 * The wait is the check: it fails with a timeout if no heading contains this text.
 */
const heading = ({ page }: Visitor, name: string) => page.getByRole('heading', { name }).waitFor();

test('a full voice room refuses members, and a moderator can invite a member with a raised hand to speak', async () => {
  const { scene, asha, bela, idOf, bothOpen } = await twoInBrowsers('community');
  // With a limit of 1, a single person fills the room.
  await scene.asha.does.updateChannel(idOf('voice'), { userLimit: 1 });
  await bothOpen(idOf('voice'));
  await asha.presses('Join channel');
  await bela.sees('1 person here · limit 1');
  expect(await button(bela, 'Channel is full').isDisabled()).toBe(true);
  // This frees the only place for Bela.
  await asha.presses('Leave voice');
  await bela.presses('Join channel');
  await bela.presses('Start or stop sharing your screen');
  await asha.sees('LIVE');
  // The channel is full, but members who may move others can still join.
  await asha.presses('Join channel');
  await button(asha, /^Bela/).click();
  // The moderator's mute outranks Bela's own switch: her press only brings up the notice, and the
  // button still offers to unmute.
  await asha.presses('Server Mute');
  await bela.presses('Unmute microphone');
  await bela.sees('You were muted by a moderator.');
  expect(await button(bela, 'Unmute microphone').count()).toBe(1);
  // Empties the array in place, so later errors are still collected in the same list.
  bela.errors.length = 0;
  await asha.presses('Disconnect from voice');
  // Asha is still in the room and fills its one place, so Bela finds it full as soon as she is
  // out.
  await bela.sees('Channel is full');
  // The room's text chat can be used without a place in the call.
  await bela.presses('Text chat');
  await bela.writes('Let me in');
  await asha.page.keyboard.press('Escape');
  await asha.presses('Text chat');
  await asha.sees('Let me in');
  await asha.presses('Leave voice');
  await asha.sees('Join channel');

  // Requests for the icon font wait for this promise. The route is set before the stage opens, so
  // that the icons are still missing when the mouse goes down.
  const icons = Promise.withResolvers<void>();
  await asha.page
    .context()
    .route(/Ionicons/, (route) => icons.promise.then(() => route.continue()));
  await bothOpen(idOf('stage'));
  await asha.presses('Join stage');
  await asha.presses('Start stage');
  await asha.fillsIn('Topic', 'The new trail');
  await asha.page.keyboard.press('Enter');
  await bela.sees('The new trail');
  await bela.presses('Join the audience');
  await bela.presses('Raise hand');
  // The button's icon loads between pressing and releasing the mouse, which must not cancel the
  // click.
  const hands = button(asha, 'Raised hands');
  await hands.hover();
  await asha.page.mouse.down();
  icons.resolve();
  // The icon must have arrived while the mouse is still down. If the mouse were released earlier,
  // the click would not be put to the test.
  await hands.locator('[style*=ionicons]').waitFor();
  await asha.page.mouse.up();
  await asha.presses('Invite');
  // The two are Asha, who started the stage, and Bela.
  await heading(bela, 'On stage · 2');
  const microphone = bela.page.getByRole('switch', { name: 'Mute or unmute microphone' });
  // Bela asked to speak by raising her hand, so the invitation turns her microphone on without
  // another press.
  expect(await microphone.isChecked()).toBe(true);
  await asha.page.keyboard.press('Escape');
  await button(asha, 'Bela').click();
  await asha.page.getByRole('dialog').getByLabel('Move to audience').click();
  await bela.sees('Raise hand');
  // Bela has not raised her hand this time, so her microphone stays off.
  await button(asha, 'Bela').click();
  await asha.presses('Invite to speak');
  expect(await microphone.isChecked()).toBe(false);
  await asha.presses('End stage');
  await bela.sees('Nothing is live right now.');
});

test('a moderator can give a member a role, and time out, kick and ban them from the member list', async () => {
  const { scene, asha, bela } = await twoInBrowsers('community');
  const { spaceId, channelId, address } = scene;
  await Promise.all([asha.opensHalu('/spaces'), bela.opensHalu(address)]);
  await bela.presses('Member list');
  await button(bela, 'Asha').click();
  await bela.sees('Member since');
  // The pattern is only tied to the start, so it would also catch 'Kick Bela'. The profile is open
  // by now, as 'Member since' shows, so zero means that Bela is offered none of these.
  expect(await button(bela, /^(Kick|Ban|Timeout|Edit roles|Change nickname)/).count()).toBe(0);
  await bela.page.keyboard.press('Escape');

  const opensBela = () => button(asha, 'Bela').last().click();
  await opensBela();
  await asha.presses('Edit roles, Add role');
  await asha.presses('Moderator');
  await heading(asha, 'Bela');
  // The new role has to reach Bela's browser as well, where the list now groups her under it.
  await bela.presses('Member list');
  await heading(bela, 'Moderator · 1');
  await asha.presses('Timeout Bela');
  await asha.presses('5 min');
  await asha.sees('Timed out until');
  // Bela's client sends this without her screen, so the refusal is more than a disabled field.
  await expect(scene.bela.says(channelId, 'Hello?')).rejects.toThrow('timed out');
  await asha.presses('End timeout');
  await asha.presses('Kick Bela');
  await asha.fillsIn('Reason for the audit log', 'Too loud');
  // The wait starts together with the press, so that a notice which soon disappears isn't missed.
  await Promise.all([bela.sees('You were removed from this Space.'), asha.presses('Kick')]);
  expect(JSON.stringify(await scene.asha.does.listAuditLog(spaceId))).toContain('Too loud');

  const { code } = await scene.asha.does.createInvite(spaceId, { maxUses: 0, maxAgeSec: 0 });
  // A kick doesn't keep Bela out: her client accepts a new invite for the same account that her
  // browser uses.
  await scene.bela.does.acceptInvite(code);
  await scene.bela.says(channelId, 'Back again');
  // Wait until Bela's browser has loaded the space again. Otherwise the ban would interrupt its
  // requests.
  await bela.sees('Back again');
  await opensBela();
  await asha.presses('Ban Bela');
  await asha.presses('1 hour');
  await asha.presses('Ban');
  await asha.sees('Bela was banned');
  // 'Back again' was the only message that got through, so the empty list shows that the ban also
  // removed what Bela wrote.
  expect(await scene.asha.reads(channelId)).toEqual([]);
  expect(await scene.asha.does.listBans(spaceId)).toMatchObject([{ userId: scene.bela.id }]);
});

test('in a private space, posts have tags and are searched on the device, and files are sorted into folders', async () => {
  const { scene, asha, bela, idOf, bothOpen } = await twoInBrowsers('private');
  await scene.asha.does.updateChannel(idOf('forum'), { requireTag: true });
  await scene.asha.says(scene.channelId, 'Both have the key');
  await bothOpen(scene.channelId);
  // Go on only when both browsers show the same message, so that neither still lacks the key when
  // the posts arrive.
  for (const somebody of [asha, bela]) await somebody.sees('Both have the key');

  await bothOpen(idOf('forum'));
  await bela.presses('New post');
  await bela.fillsIn('Title', 'Which boots?');
  // The bars hide 'badly' as a spoiler, so the preview that Asha gets must leave the word out.
  await bela.fillsIn('Message', 'Mine leak ||badly||');
  // Title and message are filled in, so only the required tag is missing. Pressing 'Question'
  // below adds it.
  expect(await button(bela, 'Post').isDisabled()).toBe(true);
  await bela.presses('Question');
  await bela.presses('Post');
  await asha.sees('Mine leak');
  expect(await asha.page.innerText('body')).not.toContain('badly');
  const { channels } = await scene.bela.does.getSnapshot(scene.spaceId);
  const tags = channels.find(({ type }) => type === 'forum')?.tags;
  const post = await scene.bela.does.createThread({
    parentChannelId: idOf('forum'),
    name: 'Lost',
    tagIds: tags?.slice(0, 1).map(({ id }) => id),
    content: 'My door code',
  });
  await asha.sees('My door code');
  // Asha's list previews a post with its opening message, so deleting that message must take the
  // text off her screen.
  const [opening] = await scene.bela.does.fetchMessages(post.id, null);
  await scene.bela.does.deleteMessage(opening?.id ?? '', post.id);
  await asha.page.getByText('My door code').waitFor({ state: 'detached' });
  await asha.presses('Filter by Bug');
  await asha.sees('No posts to show');
  await asha.presses('Filter by Question');
  await asha.presses('Open post: Which boots?');
  await asha.writes('Wax stops a leak');
  await bela.sees('Wax stops a leak');

  // Records the address and body of each request from now on. Recording starts after the reply
  // with 'leak' was sent, so the word could only come from the search.
  const sent: unknown[] = [];
  asha.page.on('request', (request) => sent.push(request.url(), request.postData()));
  await asha.presses('Search messages');
  // 'from:bela' leaves out Asha's own 'Wax stops a leak', and LEAK matches in lower case too, so
  // just 'Mine leak' remains.
  await asha.page.getByRole('textbox', { name: 'Search messages' }).fill('from:bela LEAK');
  const found = asha.page.getByLabel('Open message');
  await expect.poll(() => found.allInnerTexts()).toEqual([expect.stringContaining('Mine leak')]);
  expect(sent.join()).not.toMatch(/leak/i);
  await found.press('Enter');
  await found.waitFor({ state: 'detached' });

  // A list that fails to load is not shown as empty.
  const context = bela.page.context();
  await context.route('**/space_list_files', (route) => route.abort());
  await bela.opensHalu(`/space/${scene.spaceId}/files`);
  await bela.page.getByRole('alert').first().waitFor();
  expect(await bela.page.innerText('body')).not.toContain('No files yet');
  // Lifts the block before the folder is created.
  await context.unrouteAll();
  await bela.presses('New folder');
  await bela.fillsIn('Name', 'Maps');
  await bela.presses('Create');
  await bela.presses('Maps');
  bela.errors.length = 0;
  // Start waiting before the click, because the event would otherwise be missed.
  const chooser = bela.page.waitForEvent('filechooser');
  await button(bela, 'Upload').first().click();
  // With 30 pictures, not all fit in Asha's small window. The limit on her downloads below depends
  // on that.
  const photos = Array.from({ length: 30 }, (_, n) => ({
    name: `${n}.png`,
    mimeType: 'image/png',
    buffer: PICTURE,
  }));
  await (await chooser).setFiles([
    ...photos,
    { name: 'way.txt', mimeType: 'text/plain', buffer: Buffer.from('Go north') },
  ]);
  await bela.sees('Upload finished');
  await bela.presses('More options for way.txt');
  await bela.presses('Rename');
  await bela.fillsIn('Name', 'route.txt');
  await bela.presses('Save');
  await bela.sees('route.txt');

  await asha.opensHalu('/spaces');
  await asha.page.setViewportSize({ width: 900, height: 600 });
  // A set counts each address once, however often it is requested. Fewer than 17 addresses for 30
  // pictures means that those out of view were not all fetched.
  const downloads = new Set<string>();
  asha.page.on(
    'request',
    (request) => request.url().includes('/space-media/') && downloads.add(request.url()),
  );
  await asha.presses('Files');
  await asha.presses('Maps');
  await asha.page.locator('[aria-label="29.png"] img').waitFor();
  const download = asha.page.waitForEvent('download');
  await asha.presses('route.txt');
  expect(await text(await (await download).createReadStream())).toBe('Go north');
  expect(downloads.size).toBeLessThan(17);
  await asha.presses('More options for route.txt');
  await asha.presses('Move');
  // 'Files' is the top level, so route.txt leaves the folder before the folder is deleted.
  await asha.page.getByRole('dialog').getByLabel('Files').click();
  await button(asha, 'route.txt').waitFor({ state: 'detached' });
  await asha.fillsIn('Search files', 'map');
  await asha.presses('More options for Maps');
  await asha.presses('Delete folder');
  // The pictures went with the folder, and only route.txt is left: 'Go north' has 8 characters,
  // hence 8 B.
  await asha.sees('8 B · 1 file');
});
