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

/** Tests on a phone are faster without animations. Those on a large screen include them. */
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

/** Opens Halu for a new person, in a separate browser context without stored data. */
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
  /** Errors of the page, which make the test fail. A test that expects some has to remove them. */
  readonly errors: string[] = [];
  readonly name: string;
  /** Contains a random part, because all tests share one backend. */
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

  /** Opens Halu in a new tab, after closing the previous one. */
  async opensHalu(address = '/') {
    await this.page?.close();
    this.page = await this.#context.newPage();
    this.page.setDefaultTimeout(PATIENCE_MS);
    await this.page.goto(site + address);
  }

  /** Waits for a text on the screen, or for an element with this label. */
  async sees(text: string) {
    // Faster than waiting for a locator, which checks only every half second.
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

  /** Finds a person by username and opens the chat with them. */
  async findsAndOpens(other: { name: string; username: string }) {
    await this.presses('New chat');
    await this.fillsIn('Search by name or @username', other.username);
    await this.presses(`Message ${other.name}`);
    await this.sees(`${other.name}, open profile`);
  }

  /** Opens a chat from the chat list. */
  async opensChat(name: string) {
    await this.page
      .getByRole('button', { name: new RegExp(`^${name},`) })
      .first()
      .click();
    await this.sees(`${name}, open profile`);
  }

  /** Sends a message in the open chat. */
  async writes(text: string) {
    await this.fillsIn('Message', text);
    await this.presses('Send');
  }

  /** Sends a file with one of the options of the attachment sheet, such as "Gallery". */
  async attaches(way: string, name: string, mimeType: string, buffer: Buffer) {
    await this.presses('Attach');
    const chooser = this.page.waitForEvent('filechooser');
    await this.presses(way);
    await (await chooser).setFiles({ name, mimeType, buffer });
  }

  /** Chooses an action in the menu of the message with this text. */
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

/** Leaves out elements of covered screens, which are still part of the page. */
const visible = (things: Locator) => things.filter({ visible: true });
