/*
 * Compares how long the member list takes to open in a space of 5,000 people and in one of 50.
 * makeSpaces first writes a separate space for each size and turn, then timeOpening visits them in
 * a single page, and the two medians form one row. The owner has to sign up before makeSpaces
 * runs, because it looks her profile up among the others.
 */
import { randomUUID } from 'node:crypto';
import { chromium, type Page } from 'playwright-core';
import { askService } from '../../test/askService.ts';
import { type BenchRow, middle } from '../../test/bench.ts';
import { onServer } from '../../test/sharedDatabase.ts';
import { shown, signUp } from '../benchSteps.ts';
import { foundSpace } from './foundSpace.ts';

/** Enough turns that the first ones, which run cold code, don't affect the median. */
const TURNS = Array.from({ length: 15 }, (_, index) => index + 1);
const SIZES = [50, 5000] as const;

/**
 * Measures the built app with the test server. Opens each list only once, because the order of its
 * names is cached.
 */
export async function bench(): Promise<BenchRow[]> {
  const site = await askService('site');
  const browser = await chromium.connect(await askService('browser'));
  try {
    const page = await browser.newPage({
      viewport: { width: 390, height: 844 },
      reducedMotion: 'reduce',
    });
    await page.goto(site);
    await signUp(page, 'members_owner');
    await makeSpaces();
    await page.goto(`${site}/spaces`);

    const times = { 50: [] as number[], 5000: [] as number[] };
    // The sizes take turns, so that a slow moment of the machine affects both.
    for (const turn of TURNS)
      for (const size of SIZES) times[size].push(await timeOpening(page, `${size}-${turn}`, size));
    const what = 'open a list of 5,000 members, beside one of 50';
    return [{ what, aim: 1.5, floorMs: middle(times[50]), ms: middle(times[5000]) }];
  } finally {
    await browser.close();
  }
}

const makeSpaces = () =>
  onServer(async (query) => {
    await query(
      `insert into auth.users (raw_user_meta_data)
       select jsonb_build_object('username', 'members_' || n, 'display_name', initcap(left(translate(md5(n::text), '0123456789', 'iklmnorstu'), 9)))
       from generate_series(2, 5000) n`,
    );
    // In descending order, members_owner comes before the names ending in digits. The signed-in
    // user is thus first in each slice and owns each space. With her, the 4,999 inserted users
    // make 5,000.
    const people = await query<{ id: string }>(
      `select id from public.profiles where username like 'members\\_%' order by username desc`,
    );
    for (const turn of TURNS)
      for (const size of SIZES) {
        const userIds = people.slice(0, size).map(({ id }) => id);
        const channels = new Map([[`hall-${size}-${turn}`, randomUUID()]]);
        await foundSpace(query, randomUUID(), userIds, channels, `${size}-${turn}`);
      }
    // Otherwise the app would receive an event for each member while it is timed.
    await query('delete from realtime.messages');
  });

/** Milliseconds from the click until the screen is full of members. */
async function timeOpening(page: Page, name: string, size: number): Promise<number> {
  await shown(page, name).click();
  await shown(page, `hall-${name}`).click();
  await page.waitForTimeout(500);
  // Clicks and measures inside the page, so that messages between test and browser don't count.
  const ms = await shown(page, 'Member list').evaluate(async (button: HTMLElement, offline) => {
    const frame = () => new Promise(requestAnimationFrame);
    const drawer = () => document.querySelector('[aria-label="Close member list"] + div');
    // All but the owner are offline, so a space of 50 must show 'Offline · 49'. The 18th button
    // must be visible too, not just present.
    const isDrawn = () =>
      drawer()?.textContent.includes(`Offline · ${offline}`) &&
      drawer()?.querySelectorAll('button')[17]?.checkVisibility({ opacityProperty: true });
    const start = performance.now();
    button.click();
    while (!isDrawn() && performance.now() - start < 10_000) await frame();
    // Allows one more frame for drawing what the loop has found.
    await frame();
    return performance.now() - start;
  }, size - 1);
  if (ms >= 10_000) throw new Error(`The members of ${name} are not shown.`);
  await shown(page, 'Close member list').click({ position: { x: 10, y: 400 } });
  await shown(page, 'Back').click();
  return ms;
}
