import { expect, test } from 'vitest';
import { exampleBot } from '../test/exampleBot.ts';
import { person } from '../test/person.ts';
import { desktop, site, visitor } from './visitor.ts';

const APP = 'https://app.example.com';
const ELSEWHERE = 'https://elsewhere.example.com';

test('a new bot answers its owner until its token is replaced', async () => {
  const asha = await visitor('asha', desktop);
  await asha.signsUp();
  await asha.opensHalu('/bots');
  await asha.presses('My bots');
  await asha.presses('Create a bot');
  await asha.fillsIn('Name', 'Weather');
  await asha.fillsIn('Username, ending in “bot”', asha.username);
  await asha.presses('Create bot');
  await asha.sees('Bot usernames must end in “bot”');
  await asha.fillsIn('Username, ending in “bot”', ` ${asha.username}_BOT`);
  await asha.presses('Create bot');
  const token = await asha.page.getByText(/^[\da-f-]{36}:/).innerText();
  await asha.presses('I’ve saved it');

  await asha.presses('Open chat');
  await asha.sees('Bot account');
  await asha.writes('Anybody there?');
  await asha.sees('This bot isn’t running yet.');
  expect(asha.errors.splice(0).join()).toContain('400');

  const run = await exampleBot(token);
  let program = run();
  await program.says('is running');
  await run().says('already running');
  await asha.fillsIn('Message', '/s');
  await asha.presses('/start');
  await asha.presses('Send');
  await asha.sees('Hello, asha!');

  // Messages that arrive while the program is stopped are answered later, and none twice.
  await program.stop();
  await asha.writes('/help');
  program = run();
  await asha.sees('I greet you');
  expect(await asha.page.getByRole('article').filter({ hasText: 'Hello, asha!' }).count()).toBe(1);

  await asha.opensHalu('/bots');
  await asha.presses('My bots');
  await asha.presses('New token');
  await asha.presses('Replace token');
  await program.says('The bot was logged out');
  expect(await program.exitCode()).toBe(1);
  await run().says('could not sign in');
  await asha.presses('I’ve saved it');
  await asha.presses('Delete');
  await asha.page.getByRole('button', { name: 'Delete' }).last().click();
  await asha.sees('You have no bots yet');
});

test('a mini app cannot send too many messages, and gets no answers after moving to another site', async () => {
  const [asha, owner] = await Promise.all([visitor('asha'), person('owner')]);
  const name = `Shop ${owner.username.slice(-8)}`;
  const bot = { name, username: `${owner.username}_bot`, commands: [], isPublic: true };
  const { token } = await owner.phone.app.botRepository.create({ ...bot, miniAppUrl: `${APP}/a` });
  const program = (await exampleBot(token))();
  const bridge = await fetch(`${site}/mini-app-bridge.js`);
  const body = `<script>${await bridge.text()}</script>`;
  await asha.page
    .context()
    .route(/example\.com/, (route) => route.fulfill({ contentType: 'text/html', body }));
  await asha.signsUp();
  await program.says('is running');
  await asha.opensHalu('/bots');
  await asha.fillsIn('Search bots', name);
  await expect.poll(() => asha.page.getByText(name).count()).toBe(1);
  await expect
    .poll(() => asha.page.getByRole('button', { name: 'Chat', exact: true }).count())
    .toBe(1);
  await asha.presses('Chat');

  /** Runs these calls in the mini app's page, and returns the results of all calls so far. */
  async function page(origin: string, calls = '[]') {
    const find = () => asha.page.frames().find((frame) => frame.url().startsWith(origin));
    await expect.poll(find).toBeDefined();
    await find()?.waitForFunction('window.Halu');
    return find()?.evaluate(`window.heard ??= [];
      for (const call of ${calls}) call.then((result) => heard.push(result), (error) => heard.push(error.message));
      heard`);
  }

  await asha.presses(`Open ${name}’s mini app`);
  await page(APP, '[Halu.getUser(), Halu.getUser()]');
  await asha.presses('Allow');
  const user = { displayName: 'asha', id: expect.stringMatching(/^[\da-f]{32}$/) };
  await expect.poll(() => page(APP)).toEqual([user, user]);

  await page(
    APP,
    `[Halu.sendData('x'.repeat(4095)), ...[1, 2, 3].map((n) => Halu.sendData({ n }))]`,
  );
  const tooMany = 'Too many messages, slow down';
  await expect.poll(() => page(APP)).toEqual([user, user, tooMany, tooMany, true]);

  await page(APP, `(setTimeout(() => location.assign('${ELSEWHERE}/b')), [])`);
  await page(ELSEWHERE, '[Halu.getUser(), Halu.close()]');
  await asha.sees('Your mini app sent: {"n":1}');
  // Messages are handled in order, so after this one, the two calls above have been handled.
  const marked = asha.page.evaluate(`new Promise((done) =>
    addEventListener('message', ({ data }) => data === 'mark' && setTimeout(done, 100)))`);
  await page(ELSEWHERE, `(parent.postMessage('mark', '*'), [])`);
  await marked;
  expect(await page(ELSEWHERE)).toEqual([]);

  await asha.presses('Close mini app');
  await asha.sees('You sent data from a mini app');
  await asha.presses(`Open ${name}’s mini app`);
  await page(APP, '[Halu.getUser().then(Halu.close)]');
  await expect.poll(() => asha.page.locator('iframe').count()).toBe(0);
});
