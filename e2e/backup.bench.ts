import { chromium, type Page } from 'playwright-core';
import { askService } from '../test/askService.ts';
import type { BenchRow } from '../test/bench.ts';
import { remembers } from '../test/history.ts';
import { person } from '../test/person.ts';

const PASSPHRASE = 'six words that nobody would guess';
/** When the screen freezes for longer than this, a tap seems to be ignored. */
const ALIVE_MS = 200;

/** Restores and backs up 100,000 messages in the real screens. This includes deriving the key. */
export async function bench(): Promise<BenchRow[]> {
  const [asha, bela] = [await person('asha'), await person('bela')];
  await remembers(asha, await asha.startsChat(bela), 100_000);
  await asha.phone.app.backups.setupBackup(asha.id, { passphrase: PASSPHRASE });

  const site = await askService('site');
  const browser = await chromium.connect(await askService('browser'));
  try {
    const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
    page.setDefaultTimeout(180_000);
    // Send a Blob, because the browser would spend seconds on reporting a large text to Playwright.
    await page.addInitScript(() => {
      const send = fetch;
      globalThis.fetch = (address, init) =>
        send(
          address,
          init?.body instanceof Uint8Array
            ? { ...init, body: new Blob([init.body as BlobPart]) }
            : init,
        );
    });
    await page.goto(site);
    await shown(page, 'Email').fill(asha.email);
    await shown(page, 'Password').fill(asha.password);
    await shown(page, 'Sign in').click();
    await shown(page, 'Backup passphrase').fill(PASSPHRASE);
    const restoring = await watch(page, 'restore', 'Restore', 'Open chats');

    await page.goto(`${site}/backup`);
    for (const label of [
      'Change passphrase or recovery key',
      'Recovery key (recommended)',
      'Passphrase',
      'Continue',
    ])
      await shown(page, label).click();
    for (const label of ['Repeat passphrase', 'Passphrase'])
      await shown(page, label).fill(PASSPHRASE);
    return [...restoring, ...(await watch(page, 'back up', 'Continue', 'Back up now'))];
  } finally {
    await browser.close();
  }
}

/**
 * Presses the first button, and measures freezes and progress steps until the last one is shown.
 */
async function watch(page: Page, work: string, first: string, last: string): Promise<BenchRow[]> {
  const watching = page.evaluate(async (end) => {
    const steps = new Set<string | null | undefined>();
    let longest = 0;
    while (!document.querySelector(`[aria-label="${end}"]`)) {
      const before = performance.now();
      await new Promise(requestAnimationFrame);
      longest = Math.max(longest, performance.now() - before);
      steps.add(document.querySelector('[role=progressbar]')?.getAttribute('aria-valuenow'));
    }
    return { longest, steps: steps.size };
  }, last);
  await shown(page, first).click();
  const { longest, steps } = await watching;
  await page.getByText(/Chats restored|Your chats are backed up/).waitFor();
  return [
    {
      what: `${work} 100,000 messages: longest stand of the screen, ms`,
      count: Math.round(longest),
      aim: ALIVE_MS,
    },
    {
      what: `${work} 100,000 messages: percent in a step of the bar`,
      count: Math.round(100 / steps),
      aim: 10,
    },
  ];
}

const shown = (page: Page, label: string) =>
  page.getByLabel(label, { exact: true }).filter({ visible: true });
