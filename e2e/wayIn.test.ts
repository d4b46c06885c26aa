import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import hindi from '../src/i18n/texts/hi.json';
import { desktop, visitor } from './visitor.ts';

test('by URL or "Back", signed-out people get only the sign-in screen, and signed-in people never see it', async () => {
  const asha = await visitor('asha');
  await asha.opensHalu('/settings/privacy');
  await asha.sees('Welcome back');
  await asha.signsUp();

  await asha.presses('Calls');
  await asha.sees('No calls yet');
  await asha.page.goBack();
  await asha.sees('No chats yet');
  await asha.page.goForward();
  await asha.page.reload();
  await asha.sees('No calls yet');
  await asha.opensHalu('/login');
  await asha.sees('No chats yet');

  const bela = await visitor('bela');
  await bela.presses('Try the demo');
  await bela.presses('Settings');
  await bela.presses('Leave demo');
  await bela.presses('Leave');
  await bela.sees('Welcome back');
  await bela.page.goBack();
  await bela.sees('Welcome back');
});

test('a browser window that cannot store files shows an error instead of the sign-in screen', async () => {
  const asha = await visitor('asha');
  // Fail like Firefox in a private window.
  await asha.page.context().addInitScript(() => {
    const refusal = new DOMException('Security error when calling GetDirectory', 'SecurityError');
    // An empty page is not a secure context, so its `navigator.storage` is missing.
    if (isSecureContext) navigator.storage.getDirectory = () => Promise.reject(refusal);
  });
  await asha.opensHalu();
  await asha.sees('Halu can’t run in this window');
  expect(await asha.page.innerText('body')).not.toContain('Welcome back');
});

type Key = keyof typeof hindi;

test('in Hindi, the app shows no English texts and no text keys', async () => {
  const asha = await visitor('asha', { ...desktop, locale: 'hi-IN' });
  const reads = async (key: Key) => {
    await asha.sees(hindi[key]);
    expect(await findEnglish(asha.page), `where "${key}" stands`).toEqual([]);
  };
  const presses = async (...keys: Key[]) => {
    for (const key of keys) {
      await reads(key);
      await asha.presses(hindi[key]);
    }
  };
  const opensMenuOf = (role: 'article' | 'button', name: RegExp) =>
    asha.page.getByRole(role, { name }).first().click({ button: 'right' });

  await presses(
    'auth.signIn', // with nothing entered
    'auth.createAccount',
    'auth.create',
    'auth.signIn',
    'auth.tryDemo',
  );
  const sheets: [button: Key, inside: Key][] = [
    ['thread.options', 'thread.clear'],
    ['thread.attach', 'attach.audio'],
    ['stickers.extras', 'stickers.searchEmoji'],
  ];
  for (const [button, inside] of sheets) {
    await presses(button);
    await reads(inside);
    await asha.page.keyboard.press('Escape');
  }
  await opensMenuOf('article', /photos/);
  await presses('thread.forward');
  await reads('forward.search');
  await asha.page.keyboard.press('Escape');
  await opensMenuOf('button', /^Kabir Khan/);
  await presses('chats.archive', 'chats.archived', 'common.back', 'thread.starred', 'common.back');
  await presses('tabs.calls', 'tabs.contacts', 'tabs.settings');
  await presses('settings.leaveDemo', 'settings.leave');
  await reads('auth.welcome');
});

/** English texts that are expected: the demo's messages, the name of a theme and an example. */
const samples = [
  'you@example.com',
  'You (Demo)',
  'Vice Nights',
  ...Array.from(
    readFileSync('src/messages/list/demoContent.ts', 'utf8').matchAll(/'([^'\n]+)'/g),
    ([, text]) => text ?? '',
  ),
];

/** Texts and labels with two English words in a row, or with a text key such as "auth.signIn". */
const findEnglish = (page: Page) =>
  page.evaluate((samples) => {
    const labels = [...document.querySelectorAll('[aria-label], [placeholder]')].map(
      (element) => element.getAttribute('placeholder') ?? element.getAttribute('aria-label') ?? '',
    );
    // biome-ignore lint/performance/useDomNodeTextContent: It would join what stands apart.
    const texts = [...document.body.innerText.split('\n'), ...labels];
    const ownWords = (text: string) =>
      samples.reduce((words, sample) => words.replaceAll(sample, ''), text);
    return texts.filter((text) => /[a-z]{2}[ .][a-z]{2}/i.test(ownWords(text)));
  }, samples);
