import { randomUUID } from 'node:crypto';
import path from 'node:path';
import {
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Locator,
  type Page,
} from 'playwright-core';
import { onTestFinished } from 'vitest';
import { askService } from '../test/askService.ts';
import type { Person } from '../test/person.ts';
import { type Account, signIn, signUp } from './accountSteps.ts';

/** Without motion, which is quicker; the large screen shows it. */
export const phone: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  reducedMotion: 'reduce',
};
export const desktop: BrowserContextOptions = { viewport: { width: 1280, height: 800 } };

const PATIENCE_MS = 45_000;
const PRESSABLE = ['button', 'link', 'tab', 'menuitem', 'switch', 'checkbox', 'radio'] as const;
const SCREENSHOTS = '.cache/screenshots';

export const [site, browser] = await Promise.all([
  askService('site'),
  askService('browser').then((endpoint) => chromium.connect(endpoint)),
]);

/** Somebody who opens Halu in a browser of their own, which then knows nothing of Halu yet. */
export async function visitor(name: string, screen = phone, within = browser): Promise<Visitor> {
  const context = await within.newContext({ locale: 'en-GB', ...screen });
  const person = new Visitor(name, context);
  onTestFinished(async ({ task }) => {
    const hasFailed = task.result?.state === 'fail' || person.errors.length > 0;
    if (hasFailed) await person.takeScreenshot(task.name);
    await context.close();
    if (person.errors.length > 0)
      throw new Error(`The page of ${name} reports errors:\n${person.errors.join('\n')}`);
  });
  await person.opensHalu();
  return person;
}

export class Visitor {
  /** What the page complains about. A test that provokes complaints takes them out. */
  readonly errors: string[] = [];
  readonly name: string;
  /** All tests share one backend. */
  readonly username: string;
  page!: Page;
  readonly #context: BrowserContext;

  constructor(name: string, context: BrowserContext) {
    this.name = name;
    this.username = `${name.replaceAll(' ', '_')}_${randomUUID().slice(0, 8)}`;
    this.#context = context;
    context.on('console', (line) => line.type() === 'error' && this.errors.push(line.text()));
    context.on('weberror', (failure) => this.errors.push(String(failure.error().stack)));
  }

  /** The first time, or again after closing it. */
  async opensHalu(address = '/') {
    await this.page?.close();
    this.page = await this.#context.newPage();
    this.page.setDefaultTimeout(PATIENCE_MS);
    await this.page.goto(site + address);
  }

  /** A text on the screen, or the name of something without text. */
  async sees(text: string) {
    // Quicker than waiting for a locator, which looks again only every half second.
    const isThere = (wanted: string) =>
      // biome-ignore lint/performance/useDomNodeTextContent: Nobody sees hidden text.
      document.body.innerText.includes(wanted) ||
      document.querySelector(`[aria-label="${CSS.escape(wanted)}"]`) !== null;
    await this.page.waitForFunction(isThere, text).catch(async (error) => {
      const screen = await this.page.innerText('body');
      throw new Error(`${this.name} does not see "${text}" but:\n${screen}`, { cause: error });
    });
  }

  async presses(label: string) {
    await this.sees(label);
    const named = PRESSABLE.map((role) => this.page.getByRole(role, { name: label, exact: true }));
    await visible(named.reduce((all, one) => all.or(one))).click();
  }

  async fillsIn(label: string, text: string) {
    await this.sees(label);
    await visible(this.page.getByLabel(label, { exact: true })).fill(text);
  }

  signsUp = () => signUp(this);
  signsIn = (account: Account) => signIn(this, account);

  /** Looks somebody up among all people and opens the chat with them. */
  async findsAndOpens(other: { name: string; username: string }) {
    await this.presses('New chat');
    await this.fillsIn('Search by name or @username', other.username);
    await this.presses(`Message ${other.name}`);
    await this.sees(`${other.name}, open profile`);
  }

  /** From the list of chats. */
  async opensChat(name: string) {
    await this.page
      .getByRole('button', { name: new RegExp(`^${name},`) })
      .first()
      .click();
    await this.sees(`${name}, open profile`);
  }

  /** In the open chat. */
  async writes(text: string) {
    await this.fillsIn('Message', text);
    await this.presses('Send');
  }

  /** Sends a file by one of the ways that the sheet for attachments offers. */
  async attaches(way: string, name: string, mimeType: string, buffer: Buffer) {
    await this.presses('Attach');
    const chooser = this.page.waitForEvent('filechooser');
    await this.presses(way);
    await (await chooser).setFiles({ name, mimeType, buffer });
  }

  /** Chooses what to do with the message that holds this text. */
  async chooses(action: string, text: string) {
    await this.sees(text);
    await visible(this.page.getByRole('article').filter({ hasText: text })).click({
      button: 'right',
    });
    await this.presses(action);
  }

  async takeScreenshot(title: string) {
    const file = `${title} (${this.name})`.replace(/[^\w()-]+/g, ' ');
    await this.page.screenshot({ path: path.join(SCREENSHOTS, `${file}.png`) });
  }
}

export async function idOf(person: Visitor, friend: Person): Promise<string> {
  const [found] = await friend.phone.app.conversationRepository.searchUsers(person.username);
  if (!found) throw new Error(`${friend.name} does not find ${person.name}`);
  return found.id;
}

/** The screens below the one on top are still part of the page. */
const visible = (things: Locator) => things.filter({ visible: true });
