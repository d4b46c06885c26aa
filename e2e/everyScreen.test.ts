import axe from 'axe-core';
import { expect, test } from 'vitest';
import { ADDRESSES } from './addresses.ts';
import { desktop, phone, type Visitor, visitor } from './visitor.ts';

const BACKEND = /\/(auth|rest|storage|functions|realtime)\/v1\//;

test.for([
  ['a phone', phone],
  ['a wide window', { ...desktop, reducedMotion: 'reduce' }],
] as const)(
  'on %s the demo opens every screen, asks no server, and can be used without eyes',
  { timeout: 180_000 },
  async ([, screen]) => {
    const asha = await visitor('asha', screen);
    const asked = recordRequests(asha);
    await asha.presses('Try the demo');
    await asha.sees('Meera Iyer');
    await asha.page.evaluate(axe.source);

    const faults: string[] = [];
    for (const address of ADDRESSES) {
      await goesTo(asha, address);
      faults.push(...(await findBarriers(asha)).map((fault) => `/${address}: ${fault}`));
      faults.push(...asked.splice(0).map((url) => `/${address} asks ${url}`));
    }
    expect(faults).toEqual([]);
  },
);

function recordRequests({ page }: Visitor): string[] {
  const urls: string[] = [];
  const record = (request: { url(): string }) => {
    if (BACKEND.test(request.url())) urls.push(request.url());
  };
  page.on('request', record).on('websocket', record);
  return urls;
}

/** As the browser's own buttons do, without loading the page again. */
async function goesTo({ page }: Visitor, address: string) {
  await page.evaluate((path) => {
    history.pushState(null, '', path);
    dispatchEvent(new PopStateEvent('popstate'));
  }, `/${address}`);
  // Its code may still be on the way.
  await page.waitForTimeout(400);
  // biome-ignore lint/performance/useDomNodeTextContent: Nobody sees hidden text.
  await page.waitForFunction(() => document.body.innerText.trim() !== '');
}

/**
 * Contrasts belong to the themes, which have tests of their own. And a row is spoken in its own
 * words on purpose, without the initials, badges and times that it shows.
 */
const findBarriers = ({ page }: Visitor) =>
  page.evaluate(async () => {
    const checker = Reflect.get(window, 'axe') as typeof axe;
    const { violations } = await checker.run({
      rules: {
        'color-contrast': { enabled: false },
        'label-content-name-mismatch': { enabled: false },
      },
    });
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .map(
        ({ id, nodes }) =>
          `${id} ${nodes[0]?.html.replace(/ (class|style)="[^"]*"/g, '').slice(0, 170)}`,
      );
  });
