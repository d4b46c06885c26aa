/*
 * Drives Bela's browser while Asha acts through her own client, and checks what the app still
 * knows after its page was closed or opened again. Both tests abort the send request so that
 * messages stay unsent, lift the interception before the app is opened again, and then compare the
 * screen with what Asha reads from the channel. A route has to be set before the step it breaks,
 * and removed before the step that should succeed.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { LAST_MOMENTS_MS } from '@/core/sendingTimes';
import { desktop } from '../visitor.ts';
import { signedIn, spaceOfTwo } from './channelScenes.ts';
import { rowOf } from './channelSteps.ts';

test('a mention leads to its thread, and a reload keeps the draft, the unsent message and the open channel', async () => {
  const { asha, spaceId, channelId, ...scene } = await spaceOfTwo('community');
  const { channels } = await asha.does.getSnapshot(spaceId);
  // The forum comes from the space's template, so its id is looked up in the snapshot.
  const forum = channels.find(({ type }) => type === 'forum')?.id ?? '';
  const mention = `Which way, <@${scene.bela.id}>?`;
  await asha.says(channelId, 'Morning');
  // One thread in the channel and one in the forum, so each parent shows exactly one mention of
  // its own: "walks, 1 mention" and "help-forum, 1 mention".
  for (const [parentChannelId, name] of [
    [channelId, 'Maps'],
    [forum, 'Boots'],
  ] as const)
    await asha.does.createThread({ parentChannelId, name, content: mention });

  const bela = await signedIn(scene.bela, { ...desktop, viewport: { width: 900, height: 700 } });
  await bela.opensHalu('/spaces');
  await bela.sees('walks, 1 mention');
  await bela.presses('Threads');
  await bela.presses('Maps, 1 mention');
  await bela.sees('Which way, @Bela?');
  // The window is too narrow to show the channel beside its thread.
  expect(await rowOf(bela, 'Morning').count()).toBe(0);
  await rowOf(bela, 'Which way').click({ button: 'right', position: { x: 4, y: 4 } });
  await bela.presses('Reply');
  await bela.sees('Cancel reply');
  // Escape may only end the reply. The thread has to stay open, because the next step leaves it
  // with Back.
  await bela.page.keyboard.press('Escape');
  await bela.page.getByLabel('Cancel reply').waitFor({ state: 'detached' });
  await bela.presses('Back');
  await rowOf(bela, 'Morning').waitFor();
  await bela.presses('help-forum, 1 mention');
  await bela.presses('Open post: Boots, 1 mention');
  await bela.sees('Which way, @Bela?');

  await bela.presses('walks');
  // An aborted request never reaches the server, so "Refused" exists only in Bela's browser until
  // the retry.
  await bela.page.route('**/space_send_message', (route) => route.abort());
  await bela.writes('Refused');
  await bela.sees('Not sent · tap to retry');
  // Wait, because a message that fails just before the page closes counts as interrupted. The app
  // would then send it again by itself.
  await bela.page.waitForTimeout(LAST_MOMENTS_MS);
  // Written after the failed message, so the draft and the unsent message have to be kept side by
  // side.
  await bela.fillsIn('Message', 'Half a sent');
  await bela.presses('Hangout');
  await bela.sees('In a voice channel');
  // With active routes, the browser would hold back the request that the page sends while closing.
  await bela.page.unrouteAll();
  // With this option the handlers for leaving a page run, but the call doesn't wait until the page
  // is closed. The next line therefore polls the server.
  await bela.page.close({ runBeforeUnload: true });
  await expect.poll(async () => (await asha.does.getSnapshot(spaceId)).voiceStates).toEqual([]);
  await bela.opensHalu('/spaces');
  await bela.sees('Join channel');
  await bela.presses('Hangout');
  await bela.sees('In a voice channel');
  await bela.presses('walks');
  await bela.sees('Not sent · tap to retry');
  expect(await bela.page.getByLabel('Message', { exact: true }).inputValue()).toBe('Half a sent');
  await bela.presses('Not sent · tap to retry');
  // The exact list also shows that the message arrived once, not once by itself and again through
  // the retry.
  await expect.poll(() => asha.reads(channelId)).toEqual(['Morning', 'Refused']);

  const context = bela.page.context();
  // This time the list of spaces fails on opening. A route on the context also covers pages that
  // are opened later.
  await context.route('**/space_list_mine', (route) => route.abort());
  await bela.opensHalu('/spaces');
  await bela.sees('Retry');
  await context.unrouteAll();
  await bela.presses('Retry');
  await bela.sees('Valley, open menu');
  bela.errors.length = 0;
});

test('after a reload, an unsent photo must be added again, and its caption is back in the text field', async () => {
  const { asha, channelId, address, ...scene } = await spaceOfTwo('community');
  const bela = await signedIn(scene.bela, desktop);
  await bela.opensHalu(address);
  // The wait for the file chooser starts before the press, because the event could otherwise pass
  // unnoticed. "Remove photo" shows that the photo is attached before the next step.
  const addsPhoto = async () => {
    const chooser = bela.page.waitForEvent('filechooser');
    await bela.presses('Add a photo');
    const buffer = readFileSync('assets/icon.png');
    await (await chooser).setFiles({ name: 'home.png', mimeType: 'image/png', buffer });
    await bela.sees('Remove photo');
  };
  await bela.page.route('**/space_send_message', (route) => route.abort());
  // Two messages fail: a photo with a caption, then a photo without one.
  await addsPhoto();
  await bela.writes('This is where I live');
  await addsPhoto();
  await bela.presses('Send');
  await expect.poll(() => bela.page.getByText('Not sent · tap to retry').count()).toBe(2);

  await bela.page.unrouteAll();
  await bela.opensHalu(address);
  await bela.sees('2 photos weren’t sent. Add them again.');
  expect(await bela.page.getByText('Not sent · tap to retry').count()).toBe(0);
  // One of the two photos is added, so the notice changes from plural to singular.
  await addsPhoto();
  await bela.sees('The photo wasn’t sent. Add it again.');
  await bela.presses('Send');
  await expect.poll(() => asha.reads(channelId)).toEqual(['This is where I live']);
  // Sending removes the remaining notice too, although the second photo was not added again.
  await bela.page.getByText('Add it again').waitFor({ state: 'detached' });
  bela.errors.length = 0;
});
