/*
 * Compares opening and typing in a channel of 10,000 messages with the same in one of 20, and
 * counts the rows drawn when a message arrives. The owner signs up first, then `makeSpace` fills
 * the channels and a hub that links to them, and the page walks from the hub into each channel and
 * back. The times of the short channels become the floor for the long ones. The last long channel
 * stays open for the count of rows, which `watchRows` has been collecting inside the page.
 */
import { randomUUID } from 'node:crypto';
import { chromium, type Page } from 'playwright-core';
import { askService } from '../../test/askService.ts';
import { type BenchRow, middle } from '../../test/bench.ts';
import { onServer } from '../../test/sharedDatabase.ts';
import { shown, signUp } from '../benchSteps.ts';
import { fillChannel } from './fillChannel.ts';
import { foundSpace } from './foundSpace.ts';

/**
 * Each turn uses a new channel of each size, so nine turns need 18 channels besides the hub.
 */
const TURNS = 9;
const SIZES = { short: 20, long: 10_000 };
const ARRIVALS = 10;

type Size = keyof typeof SIZES;

/**
 * Measures the built app with the test server. Opens each channel only once, through its mention in
 * another channel.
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
    // Has to come before `makeSpace`, which looks up the profile of this user name.
    await signUp(page, 'channel_owner');
    const { address, says } = await makeSpace();
    // An init script runs before the scripts of a page that is loaded afterwards. React looks for
    // the hook when it starts, so the hook must be installed before the next `goto`.
    await page.addInitScript(watchRows);
    await page.goto(site + address);

    const opening: Record<Size, number[]> = { short: [], long: [] };
    const typing: Record<Size, number[]> = { short: [], long: [] };
    // Taking the sizes in turn spreads a change in the machine's speed over both.
    for (let turn = 1; turn <= TURNS; turn++)
      for (const size of ['short', 'long'] as const) {
        opening[size].push(await timeOpening(page, `${size}-${turn}`, SIZES[size]));
        typing[size].push(await timeTyping(page));
        // Skipped only for the last long channel, which has to stay open for `rowsPerArrival`.
        if (turn < TURNS || size === 'short') await shown(page, 'Back').click();
      }

    const row = (what: string, { short, long }: typeof opening): BenchRow => ({
      what: `${what} a channel of 10,000 messages, beside one of 20`,
      aim: 1.5,
      floorMs: middle(short),
      ms: middle(long),
    });
    const count = await rowsPerArrival(page, (text) => says(`long-${TURNS}`, text));
    return [
      row('open', opening),
      row('type in', typing),
      { what: 'rows drawn for a message that arrives in a channel', count, aim: 1 },
    ];
  } finally {
    await browser.close();
  }
}

async function makeSpace() {
  const spaceId = randomUUID();
  // Gives "short-1" to "short-9" and "long-1" to "long-9". The prefix later decides how many lines
  // a channel gets.
  const names = Object.keys(SIZES).flatMap((size) =>
    Array.from({ length: TURNS }, (_, turn) => `${size}-${turn + 1}`),
  );
  const ids = new Map(['hub', ...names].map((name) => [name, randomUUID()]));
  const [ownerId = '', guestId = ''] = await onServer(async (query) => {
    await query(
      `insert into auth.users (raw_user_meta_data) values ('{"username": "channel_guest", "display_name": "Guest"}')`,
    );
    // The descending order puts "channel_owner" before "channel_guest", and the destructuring
    // above relies on that.
    const people = await query<{ id: string }>(
      `select id from public.profiles where username in ('channel_owner', 'channel_guest') order by username desc`,
    );
    const userIds = people.map(({ id }) => id);
    await foundSpace(query, spaceId, userIds, ids);
    return userIds;
  });
  for (const name of names)
    await fillChannel(
      ids.get(name) ?? '',
      [ownerId, guestId],
      name.startsWith('long') ? SIZES.long : SIZES.short,
    );

  // Sends as the guest, so the message reaches the owner's page from somebody else. The claims are
  // set for the current transaction only, so both queries share one `onServer` call.
  const says = (channel: string, text: string) =>
    onServer(async (query) => {
      await query(
        `with session as (insert into auth.sessions (user_id) values ($1) returning id, user_id)
         select set_config('request.jwt.claims', json_build_object('sub', user_id, 'session_id', id)::text, true) from session`,
        [guestId],
      );
      await query('select public.space_send_message($1, $2, $3)', [
        ids.get(channel),
        randomUUID(),
        text,
      ]);
    });
  // One message in the hub holds a mention of every channel to be measured.
  await says('hub', names.map((name) => `<#${ids.get(name)}>`).join(' '));
  return { address: `/space/${spaceId}/${ids.get('hub')}`, says };
}

/** Milliseconds from the click until the last message is shown. */
async function timeOpening(page: Page, name: string, lastLine: number): Promise<number> {
  const mention = page.getByRole('link', { name: `#${name}`, exact: true });
  await mention.waitFor();
  // Lets work left over from the previous step finish, so that it isn't timed.
  await page.waitForTimeout(300);
  // The clock runs inside the page, which keeps the round trips between test and browser out of
  // the result.
  return mention.evaluate(
    async (link: HTMLElement, [name, lastLine]) => {
      // The region carries the channel's name, so the same line in another channel doesn't count.
      const last = `[role=region][aria-label="${name}"] [aria-label*=": Line ${lastLine}"]`;
      // With `opacityProperty`, a row that is laid out but still fully transparent counts as not
      // drawn.
      const isDrawn = () =>
        document.querySelector(last)?.checkVisibility({ opacityProperty: true });
      const frame = () => new Promise(requestAnimationFrame);
      const start = performance.now();
      link.click();
      while (!isDrawn()) await frame();
      // The check runs before its frame is painted. One more frame means that the row has reached
      // the screen.
      await frame();
      return performance.now() - start;
    },
    [name, lastLine],
  );
}

/** Milliseconds for typing sixty letters, each rendered and laid out before the next. */
async function timeTyping(page: Page): Promise<number> {
  await page.waitForTimeout(300);
  return shown(page, 'Message').evaluate(async (field: HTMLElement) => {
    field.focus();
    const start = performance.now();
    for (let letter = 0; letter < 60; letter++) {
      // Inserts the letter as an edit that fires input events. The await below lets queued
      // microtasks run, and reading the box forces the layout at once.
      document.execCommand('insertText', false, 'a');
      await Promise.resolve();
      field.getBoundingClientRect();
    }
    return performance.now() - start;
  });
}

/**
 * The most rows that were rendered for one new message. Includes rows of older messages, and counts
 * a row if anything in it was rendered.
 */
async function rowsPerArrival(page: Page, send: (text: string) => Promise<void>): Promise<number> {
  let most = 0;
  for (let number = 1; number <= ARRIVALS; number++) {
    // Has to be empty before the message is sent, or rows from opening and typing would count.
    await page.evaluate('drawnRows.clear()');
    await send(`Arrival ${number}`);
    await page.getByText(`Arrival ${number}`, { exact: true }).waitFor();
    // Leaves time for later renders that the same message causes.
    await page.waitForTimeout(200);
    most = Math.max(most, await page.evaluate<number>('drawnRows.size'));
  }
  // Zero would look like an excellent result, though it means that `watchRows` no longer finds
  // rows by their props.
  if (most === 0) throw new Error('The rows are no longer recognised.');
  return most;
}

/**
 * The few fields of React's internal tree nodes that `watchRows` reads.
 */
interface Fiber {
  child: Fiber | null;
  sibling: Fiber | null;
  alternate: Fiber | null;
  flags: number;
  memoizedProps: { highlightNew?: boolean; message?: { id: string } } | null;
}

/**
 * Collects the ids of rendered rows. Uses React's hook for developer tools, which the built app
 * calls too.
 */
function watchRows() {
  // The function is sent to the page as source text, so it can't use constants from outside its
  // own body.
  const PERFORMED_WORK = 1;
  const drawnRows = new Set<string>();
  const walk = (first: Fiber | null, inRow?: string) => {
    for (let fiber = first; fiber; fiber = fiber.sibling) {
      const props = fiber.memoizedProps;
      // A fiber with `highlightNew` starts a row, even if the value is false. Others inherit the
      // id of the row around them.
      const row = props?.highlightNew === undefined ? inRow : props.message?.id;
      if (row && fiber.flags & PERFORMED_WORK) drawnRows.add(row);
      // React keeps the same child when nothing below was rendered. Going down there would count
      // flags left from an earlier commit.
      if (fiber.child !== fiber.alternate?.child) walk(fiber.child, row);
    }
  };
  const onCommitFiberRoot = (_: number, root: { current: Fiber }) => walk(root.current);
  // `drawnRows` becomes a global because `rowsPerArrival` reaches it through expressions in
  // strings.
  Object.assign(globalThis, {
    drawnRows,
    __REACT_DEVTOOLS_GLOBAL_HOOK__: { supportsFiber: true, inject: () => 1, onCommitFiberRoot },
  });
}
