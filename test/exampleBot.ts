/*
 * Runs bot programs as real child processes against the shared backend. Each run collects its
 * output and gives the test ways to wait for a text, stop the program or read its exit code.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { askService } from './askService.ts';
import { REPOSITORY } from './bundle.ts';

/** Returns a function that runs a program of one bot, whose folder is kept between the runs. */
export async function exampleBot(
  token: string,
  folder = mkdtempSync(path.join(tmpdir(), 'halu-bot-')),
) {
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const env = {
    ...process.env,
    HALU_BOT_TOKEN: token,
    HALU_BOT_FOLDER: folder,
    EXPO_PUBLIC_SUPABASE_URL: (await askService('backend')).address,
  };

  return function run(file = 'bots/example.ts') {
    const program = spawn(process.execPath, ['bots/run.ts', file], { cwd: REPOSITORY, env });
    // Listens from the start, so that an exit is not missed if the program ends before anybody
    // waits for it.
    const exit = once(program, 'exit');
    let output = '';
    for (const stream of [program.stdout, program.stderr])
      stream.on('data', (text) => {
        output += text;
      });
    async function stop() {
      program.kill();
      await exit;
    }
    // Vitest runs these steps in reverse order, so the program ends before its folder is deleted.
    onTestFinished(stop);
    // Searches all output so far, so text printed before this call counts too.
    const says = (text: string) => expect.poll(() => output, { timeout: 30_000 }).toContain(text);
    return { says, stop, exitCode: async () => (await exit)[0] };
  };
}
