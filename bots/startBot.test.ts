import { globSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'vitest';
import { exampleBot } from '../test/exampleBot';
import { people } from '../test/person';

test('an answer that meets a broken line goes when there is one, however much later', async () => {
  const [asha] = await people('asha');
  const username = `${asha.username}_bot`;
  const { botRepository } = asha.phone.app;
  const bot = { name: 'Tea', username, commands: [], isPublic: false };
  const { token } = await botRepository.create(bot);
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-bot-'));
  const run = await exampleBot(token, folder);
  const program = run('bots/brokenLine.fixture.ts');
  await program.says('is running');
  const chat = await asha.startsChat({ id: token.split(':')[0] ?? '' });
  await asha.opens(chat);
  await asha.sends(chat, '/start');
  const greeting = 'Hello, asha! Send /help to see more.';
  await asha.sees(chat, '/start', greeting);

  await asha.sends(chat, '/tea');
  await program.says('[MessageRepository] send failed: TypeError: fetch failed\n'.repeat(2));
  await program.stop();
  for (const file of globSync(path.join(folder, '*/halu_*.db'))) {
    const messages = new DatabaseSync(file);
    messages.exec(
      "UPDATE messages SET created_at = datetime('now', '-1 day') WHERE status = 'sending'",
    );
    messages.close();
  }
  run();
  await asha.sees(chat, '/start', greeting, '/tea', 'I don’t know /tea. Try /help.');
});
