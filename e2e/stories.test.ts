/*
 * Posts stories as Asha and watches them as her friends, also while she changes or deletes a story
 * that they have open. ashaWith first gets everybody into chats with each other, and `posts` then
 * publishes photos and the video that `film` records. A running story moves on by itself, so tests
 * pause it with `holds` when they need it to stay. That key remains down until a test releases it
 * or is done with the page.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { FileChooser } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { fingerOn } from './finger.ts';
import { desktop, type Visitor, visitor } from './visitor.ts';

test('a story can be posted, viewed, answered, hidden and deleted, and is still there after a restart', async () => {
  const [asha, bela, chandra] = await ashaWith(visitor('bela', desktop), visitor('chandra'));
  await asha.page.getByRole('button', { name: 'Answer the question of the day' }).click();
  await asha.fillsIn('Type your story…', 'The first rain, with @be');
  await asha.presses('Mention bela');
  await asha.sees('My contacts · 2 people');
  // Both clicks happen before the page can respond in between, yet only one story may be posted:
  // the list later says '1 story'.
  await asha.page
    .getByLabel('Share story')
    .evaluate((button: HTMLElement) => [button.click(), button.click()]);
  await bela.sees('I mentioned you in my story.');
  await bela.sees('asha, new story');

  await bela.presses('asha, new story');
  // The text is typed but not sent yet. It has to survive the reaction, because the Enter below
  // sends it as the reply.
  await bela.fillsIn('Reply to asha', 'At last');
  await bela.sees('The first rain, with @bela');
  await bela.presses('React 🔥');
  await bela.sees('Sent 🔥');
  await bela.page.keyboard.press('Enter');
  await bela.sees('Reply sent');
  // Bela keeps the story open from here on, so that Asha's later changes reach a viewer who is
  // watching.
  await holds(bela);
  await asha.sees('Replied to your story');

  await chandra.sees('asha, new story');
  // Loads the app again, so the story can't just come from the page's memory.
  await chandra.opensHalu();
  await chandra.presses('asha, new story');
  await holds(chandra);
  await chandra.sees('The first rain');

  await asha.presses('See all');
  // Right after posting, slightly less than 24 hours are left, and the hours are rounded down to
  // 23.
  await asha.sees('1 story · 23 h left');
  await asha.presses('My story');
  await holds(asha);
  await asha.presses('Viewed by 2 people');
  await asha.sees('chandra');
  await asha.page.keyboard.press('Escape');
  await asha.presses('Story settings');
  await asha.presses('Allow replies');
  await bela.sees('Replies are turned off for this story.');
  await asha.presses('Hide from chandra');
  await asha.presses('Hide from 1 person');
  // Chandra is still watching, and hiding the story from her closes it on her screen. Bela's stays
  // open until the story is deleted.
  await hasLeft(chandra);
  await asha.presses('Got it');

  await asha.presses('Delete story');
  await asha.presses('Delete');
  await hasLeft(bela);
  await asha.sees('Share something for 24 hours');
});

test('stories with photos and videos are not stored on disk, and work by touch, mouse and keyboard', async () => {
  const [asha, bela] = await ashaWith(visitor('bela', desktop));
  await asha.presses('See all');
  await postsFile(asha, 'image/jpeg', await bela.page.screenshot({ type: 'jpeg' }), 'The photo');
  await postsFile(asha, 'video/webm', await film(asha), 'The video');

  await bela.presses('See all');
  await bela.sees('The video');
  await bela.presses('asha');
  await holds(bela);
  // naturalWidth is 0, or undefined without an image, until the photo has loaded from its blob
  // address.
  await bela.page.waitForFunction(
    () => document.querySelector<HTMLImageElement>('img[src^=blob]')?.naturalWidth,
  );
  await bela.page.keyboard.press('ArrowRight');
  await bela.sees('The video');
  await bela.page.locator('video').waitFor();
  // Both the photo and the video have been opened by now, and neither may have left a file.
  expect(await filesOnDisk(bela)).toEqual([]);
  // Releasing the key ends the pause that `holds` began, so the video must play.
  await bela.page.keyboard.up('Space');
  await bela.page.waitForFunction(() => document.querySelector('video')?.paused === false);
  // A click near the left edge goes back to the photo.
  await stageOf(bela).click({ position: { x: 100, y: 300 } });
  await bela.sees('The photo');
  await stageOf(bela).hover();
  await bela.page.mouse.down();
  await bela.sees('paused');
  // Moves in four steps, so that the page gets several events, as in a real drag. Pressing paused
  // the story, and dragging it down closes it.
  await bela.page.mouse.move(640, 600, { steps: 4 });
  await bela.page.mouse.up();
  await hasLeft(bela);

  // Pause the story, so that it doesn't end by itself.
  await bela.presses('asha');
  await holds(bela);
  // The plain arrow went on to the next story above. With Shift, it closes the viewer.
  await bela.page.keyboard.press('Shift+ArrowRight');
  await hasLeft(bela);
  // `holds` left the key down, so it is released before Bela goes on.
  await bela.page.keyboard.up('Space');

  await asha.presses('My story');
  const finger = await fingerOn(stageOf(asha));
  await finger.presses();
  await asha.sees('paused');
  // Elsewhere, such a long press opens a menu. Here, it must not.
  await sleep(700);
  await finger.letsGo();
  // Letting go after a long press doesn't count as a tap, so the photo stays. The short tap below
  // moves on to the video.
  await asha.sees('The photo');
  await stageOf(asha).tap();
  await asha.sees('The video');
  await stageOf(asha).tap({ position: { x: 60, y: 400 } });
  await asha.sees('The photo');
  await holds(asha);
  await finger.presses();
  await finger.slides(0, 200);
  await hasLeft(asha);

  await bela.page.getByRole('button', { name: 'asha', exact: true }).click({ button: 'right' });
  await bela.presses('Mute');
  await bela.sees('Muted · 1');
  await bela.presses('Story privacy');
  await bela.presses('My contacts except…');
  await bela.presses('asha');
  // Asha is the only contact Bela has, so leaving her out leaves 0 people.
  await bela.sees('Your next story goes to: 0 people');
  await bela.presses('Unmute');
  await bela.sees('No one is muted.');
  await bela.presses('Back');
  await bela.presses('New story');
  await bela.sees('My contacts except 1 · 0 people');
  await bela.page.keyboard.type(
    'A longer text, which has to wrap onto several lines of the story.',
  );
});

test.runIf(process.env.SOAK)(
  "a story with a 45 MB video blocks neither the sender's nor the viewer's page for long",
  async () => {
    const [asha, bela] = await ashaWith(visitor('bela', desktop));
    // The second argument is the total length, so zeros follow the short film until the file has
    // 45 MB. The browser still plays it.
    const video = Buffer.concat([await film(asha)], 45 * 2 ** 20);
    const file = path.join(mkdtempSync(path.join(tmpdir(), 'halu-story-')), 'large.webm');
    // Registered before the file is written, so the folder is removed even if a later step fails.
    onTestFinished(() => rmSync(path.dirname(file), { recursive: true }));
    writeFileSync(file, video);
    await asha.presses('See all');
    // Watching starts after the sign-up and the chats, so that only posting and viewing are
    // measured.
    const longestPauses = await Promise.all([asha, bela].map(watchesForPauses));
    for (const { page } of [asha, bela]) page.setDefaultTimeout(60_000);

    await posts(asha, file, 'Large');
    await bela.presses('asha, new story');
    // currentTime counts as false while it is 0, so this waits until the video really moves.
    await bela.page.waitForFunction(() => document.querySelector('video')?.currentTime);
    const ms = await Promise.all(
      longestPauses.map((pause) => pause.evaluate(({ longest }) => longest)),
    );
    expect(Math.max(...ms)).toBeLessThan(1000);
  },
  180_000,
);

/** Signs up Asha and her friends, who have all written to each other. Ends in the chat list. */
async function ashaWith<Others extends Promise<Visitor>[]>(...others: Others) {
  // `Others` is inferred as a tuple, so callers can take a fixed number of friends from the result
  // without checking for undefined.
  const everybody = await Promise.all([visitor('asha'), ...others]);
  const [asha, ...friends] = everybody;
  await Promise.all(everybody.map((person) => person.signsUp()));
  // The friends take turns, because Asha has one page and can have only one chat open in it.
  for (const friend of friends) {
    await asha.findsAndOpens(friend);
    await asha.writes('Hello!');
    // The friend has to answer, because people don't get stories from somebody they never wrote to.
    await friend.opensChat('asha');
    await friend.writes('Good morning!');
    await asha.sees('Good morning!');
    await Promise.all([asha.opensHalu(), friend.opensHalu()]);
  }
  return everybody;
}

const stageOf = ({ page }: Visitor) => page.getByRole('group', { name: 'Stories' });

const hasLeft = (person: Visitor) => stageOf(person).waitFor({ state: 'detached' });

/**
 * Waits for the viewer first, because a key pressed earlier wouldn't reach it. The key stays down
 * and keeps the story paused, so the caller has to release it to let the story go on.
 */
async function holds(person: Visitor) {
  await stageOf(person).waitFor();
  await person.page.keyboard.down('Space');
  await person.sees('paused');
}

/**
 * The file is named after its type, so 'image/jpeg' becomes 'image.jpeg'.
 */
const postsFile = (person: Visitor, mimeType: string, buffer: Buffer, caption: string) =>
  posts(person, { name: mimeType.replace('/', '.'), mimeType, buffer }, caption);

/** Posts this photo or video as a story. Starts in the list of stories. */
async function posts(
  person: Visitor,
  file: Parameters<FileChooser['setFiles']>[0],
  caption: string,
) {
  await person.presses('New story');
  await person.presses('Photo or video');
  const chooser = person.page.waitForEvent('filechooser');
  await person.presses('Gallery');
  await (await chooser).setFiles(file);
  // The label is the same for videos. It shows that the file has been taken in before the caption
  // is typed.
  await person.sees('Remove photo');
  await person.fillsIn('Add a caption…', caption);
  await person.presses('Share story');
  // Returns only when the form has closed, so that the next call finds 'New story' again.
  await person.page.getByLabel('Share story').waitFor({ state: 'detached' });
}

/** Records four seconds of video with the browser's fake camera. */
async function film({ page }: Visitor): Promise<Buffer> {
  const bytes = await page.evaluate(async () => {
    const camera = await navigator.mediaDevices.getUserMedia({ video: { width: 160 } });
    const recorder = new MediaRecorder(camera, { mimeType: 'video/webm' });
    // Without an interval, the recorder delivers its data in one event after stop(), so the first
    // event holds the whole film.
    recorder.start();
    setTimeout(() => recorder.stop(), 4000);
    const { data } = await new Promise<BlobEvent>((resolve) => {
      recorder.ondataavailable = resolve;
    });
    for (const track of camera.getTracks()) track.stop();
    // The bytes leave the page as a plain array of numbers and become a Buffer again outside.
    return [...new Uint8Array(await data.arrayBuffer())];
  });
  return Buffer.from(bytes);
}

const filesOnDisk = ({ page }: Visitor) =>
  page.evaluate(async () => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) =>
        request.addEventListener('success', () => resolve(request.result)),
      );
    const database = await done(indexedDB.open('halu-files'));
    // transaction() throws if there is no such store, so an empty result means that the store
    // exists and has no files.
    return done(database.transaction('files').objectStore('files').getAllKeys());
  });

/** Measures the longest time, in milliseconds, for which the page was blocked. */
const watchesForPauses = ({ page }: Visitor) =>
  page.evaluateHandle(() => {
    // The handle refers to this live object, not a copy, so `longest` can be read at the end while
    // the observer still updates it. Only tasks of more than 50 ms are reported, so 0 means that
    // there were none.
    const pauses = { longest: 0 };
    new PerformanceObserver((tasks) => {
      for (const { duration } of tasks.getEntries())
        pauses.longest = Math.max(pauses.longest, duration);
    }).observe({ type: 'longtask' });
    return pauses;
  });
