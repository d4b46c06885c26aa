import { mkdtempSync, rmSync } from 'node:fs';
import path from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { startBackend } from '../dev-backend/server.ts';
import { exportWeb } from '../scripts/buildWeb.ts';
import { askService } from '../test/askService.ts';
import { type BenchRow, compare } from '../test/bench.ts';
import { REPOSITORY } from '../test/bundle.ts';

/**
 * Compares opening a chat of 10,000 messages with one of 20, and a chat of cards with one of texts.
 */
export async function bench(): Promise<BenchRow[]> {
  const folder = mkdtempSync(path.join(REPOSITORY, '.cache/long-chat-'));
  const webFolder = path.join(folder, 'web');
  await exportWeb(path.join(import.meta.dirname, 'longChat'), webFolder);
  const databaseUrl = await askService('database');
  const site = await startBackend({ databaseUrl, folder, webFolder });
  const browser = await chromium.connect(await askService('browser'));

  const startPage = async () => {
    const page = await (await browser.newContext()).newPage();
    await page.goto(site.address);
    await press(page, 'few');
    await press(page, 'close');
    return page;
  };
  const [page, other] = [await startPage(), await startPage()];
  const open = async (chat: string) => {
    await press(page, chat);
    await seesLast(page, chat);
    await press(page, 'close');
  };
  const opening = await compare(
    'open a chat of 10,000 messages, beside one of 20',
    1.5,
    () => open('few'),
    () => open('many'),
  );
  const cards = await compare(
    'open a chat of 1,000 cards, beside one of 1,000 texts',
    1.5,
    () => open('texts'),
    () => open('cards'),
  );

  await press(page, 'few');
  await press(other, 'many');
  await press(other, 'load all');
  await other.waitForTimeout(1000);
  const type = async (chat: Page) => {
    await chat.getByLabel('Message', { exact: true }).focus();
    await chat.keyboard.type('The quick brown fox jumps over the lazy dog');
  };
  const typing = await compare(
    'type a sentence below 10,000 messages, beside below 20',
    1.5,
    () => type(page),
    () => type(other),
  );

  await browser.close();
  await site.close();
  rmSync(folder, { recursive: true });
  return [opening, cards, typing];
}

const press = (page: Page, button: string) => page.getByRole('button', { name: button }).click();

const seesLast = (page: Page, chat: string) =>
  page.waitForFunction((text) => document.body.textContent.includes(text), `the last of ${chat}`);
