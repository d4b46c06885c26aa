/*
 * Walks through the demo in a browser and collects accessibility faults, together with the
 * requests that go to a backend path. Entering the demo fills the local storage, from which the
 * ids for the addresses of the tour are then read.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { LocalSpacesDb } from '@/spaces/backend/local/localDb';
import { desktop, phone } from '../visitor.ts';
import { findBarriers } from './barriers.ts';
import { inBrowser } from './inBrowser.ts';
import { type Ids, mainChannels } from './livedIn.ts';
import { tourOfDemo } from './tour.ts';

const BACKEND = /\/(auth|rest|storage|functions|realtime)\/v1\//;

test.for([
  ['a dark phone', { ...phone, colorScheme: 'dark' }],
  ['a light wide window', { ...desktop, colorScheme: 'light' }],
] as const)(
  'on %s, every screen of the demo opens, sends no requests to the server and is accessible',
  async ([, screen]) => {
    const asha = await inBrowser('en', screen);
    // Recording starts before the demo is entered, so requests made while it opens count too.
    const asked = recordRequests(asha.page);
    await asha.presses(/^Try the demo$/);
    // At each stop, splice(0) empties the list, so a request is reported once, with the stop where
    // it was noticed.
    const faults = await tourOfDemo(asha, await idsOfDemo(asha.page), async () => [
      ...(await findBarriers(asha.page)),
      ...asked.splice(0).map((url) => `asks ${url}`),
    ]);
    expect(faults).toEqual([]);
  },
);

function recordRequests(page: Page): string[] {
  const urls: string[] = [];
  const record = (request: { url(): string }) => {
    if (BACKEND.test(request.url())) urls.push(request.url());
  };
  // WebSockets are recorded as well, because Playwright reports them through an event of their
  // own.
  page.on('request', record).on('websocket', record);
  return urls;
}

async function idsOfDemo(page: Page): Promise<Ids> {
  // Waits until the demo has written its data, since null counts as not ready.
  const stored = await page.waitForFunction(() =>
    localStorage.getItem('halu_spaces_demo_v2.demo-user'),
  );
  const { spaces, channels }: LocalSpacesDb = JSON.parse(String(await stored.jsonValue()));
  const space = Object.values(spaces).find(({ name }) => name === 'Halu Community')?.id ?? '';
  // Fills ids that are not taken from the demo's data. Stops that use them expect the demo's own
  // words or are skipped.
  const none = 'x'.repeat(22);
  return {
    chat: 'demo-chat-meera',
    group: 'demo-group-core',
    me: 'demo-user',
    friend: 'demo-meera',
    friendName: 'meera',
    space,
    ...mainChannels(channels[space] ?? []),
    firstMessage: none,
    cards: none,
    botChat: none,
    channel: none,
    community: none,
    groupInvite: none,
    spaceInvite: none,
  };
}
