import { chromium, type Page } from 'playwright-core';
import { Database, type Query } from '../dev-backend/database.ts';
import { askService } from '../test/askService.ts';
import { type BenchRow, middle } from '../test/bench.ts';
import { shown, signUp } from './benchSteps.ts';

const TURNS = 11;

/**
 * Time from pressing a group's name until its members are shown. Each group is opened only once.
 */
export async function bench(): Promise<BenchRow[]> {
  const [site, { databaseUrl }] = await Promise.all([askService('site'), askService('backend')]);
  const browser = await chromium.connect(await askService('browser'));
  const database = new Database(databaseUrl);
  try {
    const page = await browser.newPage({
      viewport: { width: 390, height: 844 },
      reducedMotion: 'reduce',
    });
    await page.goto(site);
    await signUp(page, 'group_owner');
    await database.asOwner(startGroups);

    const [few, many]: [number[], number[]] = [[], []];
    for (let turn = 1; turn <= TURNS; turn++) {
      few.push(await timeOpening(page, `Five ${turn}`));
      many.push(await timeOpening(page, `Full ${turn}`));
    }
    const what = 'open the screen of a group of 256, beside one of 5';
    return [{ what, aim: 1.5, floorMs: middle(few), ms: middle(many) }];
  } finally {
    await Promise.all([browser.close(), database.close()]);
  }
}

async function startGroups(query: Query) {
  const others = await query<{ id: string }>(
    `insert into auth.users (email, raw_user_meta_data)
     select 'member_' || n || '@halu.test', jsonb_build_object('username', 'member_' || n, 'display_name', md5(n::text))
     from generate_series(1, 255) n returning id`,
  );
  await query(
    `select set_config('request.jwt.claims', json_build_object('sub', user_id, 'session_id', session.id)::text, true)
     from auth.sessions session join public.profiles on profiles.id = user_id where username = 'group_owner'`,
  );
  const ids = others.map(({ id }) => id);
  for (const [name, members] of [
    ['Five', ids.slice(0, 4)],
    ['Full', ids],
  ])
    await query(
      `select public.create_group_conversation($1 || ' ' || turn, $2) from generate_series(1, $3) turn`,
      [name, members, TURNS],
    );
}

async function timeOpening(page: Page, name: string): Promise<number> {
  await shown(page, 'Search chats and messages').fill(name);
  await page.getByRole('button', { name: new RegExp(`^${name},`) }).click();
  await page.getByRole('region', { name }).getByText('You created the group').waitFor();
  await page.waitForTimeout(500);
  const ms = await shown(page, `${name}, open profile`).evaluate(async (header: HTMLElement) => {
    const isDrawn = () => document.body.textContent.includes('@group_owner');
    if (isDrawn()) throw new Error('The members are there before the press.');
    const start = performance.now();
    header.click();
    const frame = () => new Promise(requestAnimationFrame);
    while (!isDrawn()) await frame();
    await frame();
    return performance.now() - start;
  });
  await shown(page, 'Back').click();
  await shown(page, `${name}, open profile`).waitFor();
  await shown(page, 'Back').click();
  return ms;
}
