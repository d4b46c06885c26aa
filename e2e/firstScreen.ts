import type { Page, Request } from 'playwright-core';

export const FIRST_WORDS = 'Welcome back';
export const MOST_BYTES = 800_000;
/** Sources in these folders must not be loaded for the first screen. */
const LATER = /^\/src\/(spaces|calls|backup|chat|messages|groups|stories|extensions)\//;

/** Opens the app in a new page, and returns what was loaded before the first screen was shown. */
export async function openFirstScreen(page: Page, site: string) {
  const requests: Request[] = [];
  page.context().on('request', (request) => requests.push(request));
  // Let the page record the time. When the test notices the screen, more files are being fetched.
  await page.addInitScript((words) => {
    const watch = new MutationObserver(() => {
      if (!document.body?.textContent.includes(words)) return;
      watch.disconnect();
      performance.mark('first screen');
    });
    watch.observe(document, { childList: true, subtree: true });
  }, FIRST_WORDS);
  await page.goto(site);
  // Wait for all responses, because the browser lists only finished requests.
  await page.waitForFunction(() => performance.getEntriesByName('first screen').length > 0);
  await Promise.all(requests.map(async (request) => (await request.response())?.finished()));
  const addresses = await page.evaluate(() => {
    const stood = performance.getEntriesByName('first screen')[0]?.startTime ?? 0;
    const all = ['navigation', 'resource'].flatMap((type) => performance.getEntriesByType(type));
    return all.filter(({ startTime }) => startTime < stood).map(({ name }) => name);
  });
  const before = requests.filter((request) => addresses.includes(request.url()));
  const sources = (await Promise.all(before.map(sourcesOf))).flat();
  return {
    bytes: await bytesOf(before),
    sources,
    early: sources.filter((source) => LATER.test(source)),
    /** All requests of the page and its workers. Later ones are added. */
    requests,
  };
}

export const isOfTheApp = (request: Request): boolean =>
  /^\/(_expo|assets)\//.test(new URL(request.url()).pathname);

/** Size of the responses as transferred: compressed, and including their headers. */
async function bytesOf(requests: Request[]): Promise<number> {
  const sizes = await Promise.all(requests.map((request) => request.sizes()));
  return sizes.reduce((sum, size) => sum + size.responseHeadersSize + size.responseBodySize, 0);
}

async function sourcesOf(request: Request): Promise<string[]> {
  if (!request.url().endsWith('.js')) return [];
  const map = await (await fetch(`${request.url()}.map`)).json();
  return map.sections.flatMap((section: { map: { sources: string[] } }) => section.map.sources);
}

/** Waits until the app has fetched all files that it loads ahead. */
export async function untilFetchedAhead(page: Page): Promise<void> {
  await page.waitForFunction(() => performance.getEntriesByName('fetched ahead').length > 0);
}
