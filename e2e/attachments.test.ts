import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { fingerOn } from './finger.ts';
import { desktop, visitor } from './visitor.ts';

type Visitor = Awaited<ReturnType<typeof visitor>>;

test('two people send each other photos, videos, documents and voice messages', async () => {
  const [asha, bela] = await twoInAChat();
  const photo = await asha.page.screenshot({ type: 'jpeg' });
  await asha.attaches('Gallery', 'beach.jpg', 'image/jpeg', photo);
  await bela.presses('Open photo');
  await bela.sees('Decrypted on this device');
  const saved = bela.page.waitForEvent('download');
  await bela.presses('Share');
  expect((await saved).suggestedFilename()).toBe('beach.jpg');
  await bela.presses('Back');

  // A computer has no camera app, so Halu shows its own camera.
  await bela.presses('Camera');
  await bela.presses('Video');
  await hasRecorded(bela);
  await bela.presses('Done');
  await asha.presses('Play video');
  await asha.page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0.2);
  const bars = asha.page.getByText('Decrypted on this device');
  for (const state of ['detached', 'visible'] as const) {
    await asha.page.locator('video').tap();
    await bars.waitFor({ state });
  }
  await asha.presses('Back');

  await asha.attaches('Document', 'Rent.final.pdf', 'application/pdf', Buffer.from('%PDF-1.4'));
  const opened = bela.page.waitForEvent('download');
  await bela.presses('Open document Rent.final.pdf');
  expect((await opened).suggestedFilename()).toBe('Rent.final.pdf');

  await allowsMicrophone(bela);
  await bela.page.getByLabel('Record voice message').hover();
  await bela.page.mouse.down();
  await hasRecorded(bela);
  await bela.page.mouse.up();
  await asha.presses('Playback speed 1×');
  await Promise.all([asha.sees('Pause voice message'), asha.presses('Play voice message')]);
  await asha.sees('Playback speed 1.5×');
  await asha.sees('Play voice message');

  await bela.page.evaluate(() => {
    MediaRecorder.prototype.stop = function () {
      this.dispatchEvent(new BlobEvent('dataavailable', { data: new Blob() }));
    };
  });
  await bela.presses('Camera');
  await bela.presses('Video');
  await bela.presses('Done');
  await bela.sees('Recording failed. Please try again.');
});

test('a voice message is recorded by finger or keyboard, and can be locked or cancelled by sliding', async () => {
  const [asha, bela] = await twoInAChat();
  await allowsMicrophone(asha);

  const finger = await fingerOn(asha.page.getByLabel('Record voice message'));
  await finger.presses();
  await asha.sees('Slide to cancel');
  // Elsewhere, such a long press opens a menu. Here, it must not.
  await sleep(900);
  await finger.slides(-120, 0);
  await asha.page.getByRole('timer').waitFor({ state: 'detached' });

  await finger.presses();
  await asha.sees('Slide to cancel');
  await finger.slides(0, -90);
  await asha.sees('Send voice message');
  await sleep(700);
  await asha.presses('Send voice message');
  await bela.sees('Play voice message');

  await allowsMicrophone(bela);
  const { keyboard } = bela.page;
  await bela.page.getByLabel('Record voice message').focus();
  await keyboard.down(' ');
  await hasRecorded(bela);
  await keyboard.up(' ');
  // Only two voice messages arrive, because the first recording was cancelled.
  const notes = asha.page.getByLabel('Play voice message');
  await expect.poll(() => notes.count(), { timeout: 10_000 }).toBe(2);
});

test('a photo that could not be uploaded offline is sent by "Retry"', async () => {
  const [asha, bela] = await twoInAChat();
  const photo = await asha.page.screenshot({ type: 'jpeg' });
  await asha.page.context().setOffline(true);
  await asha.attaches('Gallery', 'beach.jpg', 'image/jpeg', photo);
  await asha.sees('Upload failed');
  await asha.page.context().setOffline(false);
  await asha.presses('Retry');
  await bela.sees('Open photo');
  asha.errors.length = 0;
});

test('an unsent voice message stays in its chat while the person types, also after a reload', async () => {
  const [asha, bela] = await twoInAChat();
  await allowsMicrophone(bela);
  await bela.presses('Record voice message');
  await hasRecorded(bela);
  await bela.page.context().setOffline(true);
  await bela.presses('Send voice message');
  await bela.sees('Upload failed');
  await bela.presses('Cancel');
  await bela.sees('Send voice message');
  // Escape must not discard the recording: on a phone it is the back key, which leaves the chat.
  await bela.page.keyboard.press('Escape');
  await bela.page.context().setOffline(false);

  const waiting = bela.page.getByLabel('Send voice message');
  const field = bela.page.getByLabel('Message', { exact: true });
  async function writes(text: string) {
    await waiting.waitFor();
    await field.and(bela.page.locator(':focus')).waitFor();
    // The recording must not cover the text field, because a tap there opens a phone's keyboard.
    await field.click({ trial: true });
    await bela.page.keyboard.type(` ${text}`);
    await waiting.waitFor({ state: 'detached' });
    // After the first click, the recording replaces "Send". The second click must not send it.
    await bela.page.getByRole('button', { name: 'Send', exact: true }).dblclick();
    await asha.sees(text);
  }
  await writes('on my way');
  await bela.page.setViewportSize({ width: 390, height: 800 });
  await bela.page.reload();
  await bela.opensChat('asha');
  await writes('see you');
  expect(await asha.page.getByLabel('Play voice message').count()).toBe(0);
  await bela.presses('Send voice message');
  await asha.sees('Play voice message');
  await bela.page.getByRole('timer').waitFor({ state: 'detached' });
  bela.errors.length = 0;
});

test('a link from another site cannot make Halu open a file or load anything', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const asked: string[] = [];
  asha.page.context().on('request', (request) => asked.push(request.url()));
  await asha.opensHalu('/media-viewer?type=image&uri=https%3A%2F%2Felsewhere.test%2Fphoto.jpg');
  await asha.sees('Nothing to show');
  expect(asked.filter((url) => /^https?:\/\/elsewhere/.test(url))).toEqual([]);
  await asha.presses('Back');
  await asha.sees('No chats yet');
});

/** Asha uses a phone, Bela a computer. */
async function twoInAChat(): Promise<[Visitor, Visitor]> {
  const [asha, bela] = await Promise.all([visitor('asha'), visitor('bela', desktop)]);
  await Promise.all([asha.signsUp(), bela.signsUp()]);
  await asha.findsAndOpens(bela);
  await asha.writes('Look!');
  await bela.sees('asha, open profile');
  return [asha, bela];
}

/** Presses the microphone button once, because the first press only asks for permission. */
async function allowsMicrophone(somebody: Visitor) {
  // With a fake microphone, newer browsers report that permission was already granted.
  await somebody.page.evaluate(() => {
    navigator.permissions.query = async () => ({ state: 'prompt' }) as PermissionStatus;
  });
  await somebody.presses('Record voice message');
  // Until the browser has answered, the button also shows the lock and ignores presses.
  const place = somebody.page.getByLabel('Record voice message').locator('..');
  await expect.poll(() => place.locator('svg').count()).toBe(1);
}

/** Waits until something is recorded. The timer starts only when the microphone has opened. */
const hasRecorded = ({ page }: Visitor) =>
  page
    .getByRole('timer')
    .filter({ hasText: /0:0[2-9]/ })
    .waitFor();
