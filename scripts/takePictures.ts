import path from 'node:path';
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { createServices } from '../test/services.ts';
import { ROOT } from './buildWeb.ts';

// Takes the screenshots of the README again, from the demo: npx node scripts/takePictures.ts
const WIDE = { width: 1200, height: 720 };
const NARROW = { width: 360, height: 720 };

const { services, end } = createServices();
try {
  await take('chats', { viewport: WIDE }, (page) => openChat(page, 'Meera Iyer'));
  await take('phone', { viewport: NARROW, colorScheme: 'dark' }, (page) =>
    openChat(page, 'Kabir Khan'),
  );
  await take('spaces', { viewport: WIDE, colorScheme: 'dark' }, async (page) => {
    await page.getByRole('tab', { name: /^Spaces/ }).click();
    await page.getByText('general', { exact: true }).click();
  });
} finally {
  await end();
}

async function take(
  name: string,
  screen: BrowserContextOptions,
  go: (page: Page) => Promise<void>,
) {
  const browser = await chromium.connect(await services.browser());
  const page = await browser.newPage({ locale: 'en-GB', reducedMotion: 'reduce', ...screen });
  await page.goto(await services.site());
  await page.getByRole('button', { name: 'Try the demo' }).click();
  await go(page);
  await page.mouse.move(0, 0);
  await page.waitForTimeout(2000);
  await page.screenshot({ path: path.join(ROOT, `docs/pictures/${name}.png`) });
  await browser.close();
}

function openChat(page: Page, name: string) {
  return page.getByTestId('chat').filter({ hasText: name }).click();
}
