/*
 * Checks what happens when a call meets something else that wants the microphone, the camera or
 * the screen: a recording, an open sheet, a voice message or a voice channel. Asha and Bela share
 * a space and a chat, and Bela rings while Asha is busy. Results are read from Asha's screen, from
 * the media tracks her page holds open, and from the voice states that Bela's account reads for
 * the space.
 */
import { expect, test } from 'vitest';
import { signedIn, spaceOfTwo } from './spaces/channelScenes.ts';
import { desktop, phone, type Visitor } from './visitor.ts';

declare global {
  /** All camera and microphone tracks that the page has opened. */
  var tracks: MediaStreamTrack[];
}

const REFUSAL = 'Not available during a call.';

test('a call stops a video recording, keeps an open sheet, blocks voice messages, and ends with its tab', async () => {
  const { asha, bela } = await twoWithAChat();
  // Must run before the camera opens, because tracks opened earlier are not recorded.
  await asha.page.evaluate(watchCapture);
  await asha.opensChat('Bela');
  await asha.presses('Camera');
  await asha.presses('Video');
  // Wait until the timer shows at least one second, so that a recording is really running when the
  // call comes in.
  await asha.page
    .getByRole('timer')
    .filter({ hasText: /0:0[1-9]/ })
    .waitFor();
  await bela.presses('Voice call');
  await asha.presses('Decline');
  // Declining doesn't bring the recording back: no track may stay live.
  await capturing(asha).toEqual([]);
  await hasLeftCall(asha);

  await asha.presses('Attach');
  await asha.presses('Poll');
  await asha.fillsIn('Question', 'Half a thought');
  await bela.presses('Voice call');
  await asha.presses('Accept');
  // The running call time shows that the call is connected.
  await bela.sees('00:0');
  await asha.presses('Minimise call');
  const question = asha.page.getByLabel('Question', { exact: true });
  expect(await question.inputValue()).toBe('Half a thought');
  // Escape asks whether to delete the unfinished poll, and "Delete" confirms it.
  await asha.page.keyboard.press('Escape');
  await asha.presses('Delete');

  await asha.presses('Record voice message');
  await asha.sees(REFUSAL);
  // The one live track is the call's microphone. A voice recording would add a second "audio".
  await capturing(asha).toEqual(['audio']);

  // The closing tab ends the call. Otherwise Bela would see "Connection lost" half a minute later.
  await Promise.all([bela.sees('Call ended'), asha.page.close({ runBeforeUnload: true })]);
});

test('accepting a call leaves the voice channel, and nobody can join one during a call', async () => {
  const { asha, bela, scene } = await twoWithAChat();
  const space = () => scene.bela.does.getSnapshot(scene.spaceId);
  // Returns the poll itself, so that each use adds its own matcher and the state is read again
  // until it fits.
  const inVoice = () => expect.poll(async () => (await space()).voiceStates);
  const room = (await space()).channels.find(({ type }) => type === 'voice');
  await asha.opensHalu(`/space/${scene.spaceId}/${room?.id}`);
  await asha.presses('Join channel');
  await asha.sees('Leave voice');

  await bela.presses('Voice call');
  await asha.sees('Incoming voice call');
  // Ringing alone must not take Asha out of the channel. Only accepting does.
  await inVoice().toHaveLength(1);
  await asha.presses('Accept');
  await inVoice().toEqual([]);
  await asha.presses('Minimise call');
  expect(await coveredByBar(asha)).toEqual([]);
  await asha.presses('Join channel');
  await asha.sees(REFUSAL);

  await bela.presses('End call');
  // Wait until the bar is gone, because joining is refused as long as the call lasts.
  await asha.page.getByLabel('Return to call').waitFor({ state: 'detached' });
  await asha.presses('Join channel');
  await inVoice().toHaveLength(1);
});

/** Asha uses a computer. Bela has the chat with her open on a phone. */
async function twoWithAChat() {
  const scene = await spaceOfTwo('community');
  const permissions = ['camera', 'microphone'];
  const [asha, bela] = await Promise.all([
    signedIn(scene.asha, { ...desktop, permissions }),
    signedIn(scene.bela, { ...phone, permissions }),
  ]);
  await bela.findsAndOpens(scene.asha.account);
  await bela.writes('Hello');
  return { asha, bela, scene };
}

/** Buttons, fields and headings that are covered by the bar "Return to call". */
const coveredByBar = ({ page }: Visitor) =>
  page.getByLabel('Return to call').evaluate((bar) => {
    // An element is reported if it begins above the lower edge of the bar. With an edge at 48, a
    // button at 40 is listed and one at 48 is not. The bar itself and invisible elements don't
    // count.
    const { bottom } = bar.getBoundingClientRect();
    return Array.from(document.querySelectorAll('button, input, [role=heading]'))
      .filter((one) => one !== bar && one.checkVisibility({ visibilityProperty: true }))
      .filter((one) => one.getBoundingClientRect().top < bottom)
      .map((one) => one.ariaLabel ?? one.textContent);
  });

const hasLeftCall = ({ page }: Visitor) =>
  page.getByLabel('Minimise call').waitFor({ state: 'detached' });

/**
 * Runs inside the page, so it can't use anything else from this module. It wraps `getUserMedia`
 * and passes the stream on unchanged, while keeping its tracks.
 */
function watchCapture() {
  globalThis.tracks = [];
  const { getUserMedia } = MediaDevices.prototype;
  MediaDevices.prototype.getUserMedia = async function (wanted) {
    const stream = await getUserMedia.call(this, wanted);
    tracks.push(...stream.getTracks());
    return stream;
  };
}

const capturing = ({ page }: Visitor) =>
  expect.poll(() =>
    page.evaluate(() => tracks.filter((one) => one.readyState === 'live').map(({ kind }) => kind)),
  );
