/*
 * Plays a person who chats with running bot programs, and checks both the chat and what the
 * programs print. The first test depends on its order: one program leaves an answer unsent and
 * stops, the stored answer is made older, and another program with the same token and folder has
 * to finish the work. The second test gives a program an answer that startBot refuses.
 */
import { globSync, mkdtempSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'vitest';
import { exampleBot } from '../test/exampleBot';
import { people } from '../test/person';

test('a bot answers each message once, even after connection errors and a restart', async () => {
  const [asha] = await people('asha');
  const username = `${asha.username}_bot`;
  const { botRepository } = asha.phone.app;
  const bot = { name: 'Tea', username, commands: [], isPublic: false };
  const { token } = await botRepository.create(bot);
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-bot-'));
  const run = await exampleBot(token, folder);
  const program = run('bots/brokenLine.fixture.ts');
  await program.says('is running');
  // The bot's user id is the part of its token before the colon.
  const chat = await asha.startsChat({ id: token.split(':')[0] ?? '' });
  await asha.opens(chat);
  await asha.sends(chat, '/start');
  const greeting = 'Hello, asha! Send /help to see more.';
  await asha.sees(chat, '/start', greeting);

  await asha.sends(chat, '/tea');
  // The fixture lets only the second send request through, so the greeting arrives on its retry
  // and the answer to /tea stays unsent.
  await program.says('[MessageRepository] send failed: TypeError: fetch failed\n'.repeat(2));
  await program.stop();
  for (const file of globSync(path.join(folder, '*/halu_*.db'))) {
    const messages = new DatabaseSync(file);
    // A day is well within the seven days for which startBot retries, so the unsent answer must
    // still go out.
    messages.exec(
      "UPDATE messages SET created_at = datetime('now', '-1 day') WHERE status = 'sending'",
    );
    messages.close();
  }
  // No program is running now, so the next one has to catch up on both messages.
  await asha.sends(chat, 'Milk');
  await asha.sends(chat, 'Sugar');
  run('bots/plainHandler.fixture.ts');
  // The answer to /tea comes from the store. Had the second program handled that message again,
  // "/tea, please" would appear too.
  const answers = ['Milk, please', 'Sugar, please', 'I don’t know /tea. Try /help.'];
  await asha.sees(chat, '/start', greeting, '/tea', 'Milk', 'Sugar', ...answers);
});

test('an answer that is too long is refused, and the error names its line', async () => {
  const [bela] = await people('bela');
  const username = `${bela.username}_bot`;
  const bot = { name: 'Long', username, commands: [], isPublic: false };
  const { token } = await bela.phone.app.botRepository.create(bot);
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-bot-'));
  const link = path.join(folder, 'link.ts');
  // The program is started through a link, which run.ts must resolve before its load hook can
  // recognise the file.
  symlinkSync(path.resolve('bots/longAnswer.fixture.ts'), link);
  const program = (await exampleBot(token, folder))(link);
  await program.says('is running');
  const chat = await bela.startsChat({ id: token.split(':')[0] ?? '' });
  await bela.sends(chat, 'Hello');
  await program.says('An answer can have up to 5000 characters.');
  await program.says('bots/longAnswer.fixture.ts:3:38');
});
