/*
 * Prints one table row per measurement, and turns a missed aim into exit code 1. The services and
 * the bundle folder exist before the loop starts and are removed in its `finally`, so this also
 * happens when a benchmark fails. Each child process sends its rows in one message, and must exit
 * before the next file starts.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { globSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import path from 'node:path';
import type { BenchRow } from './bench.ts';
import { bundleBench, REPOSITORY } from './bundle.ts';
import { setup } from './globalSetup.ts';

// Runs all *.bench.ts files, or those with one of the given words in their path. They run one after
// another, each in its own process, so that they do not slow each other down.
const words = process.argv.slice(2);
const files = globSync('{dev-backend,e2e,src,supabase}/**/*.bench.ts', { cwd: REPOSITORY })
  .filter((file) => words.length === 0 || words.some((word) => file.includes(word)))
  .sort();

const cache = path.join(REPOSITORY, '.cache');
mkdirSync(cache, { recursive: true });
const folder = mkdtempSync(path.join(cache, 'bench-'));
const endServices = await setup();
try {
  console.log(line('', 'least', 'ours', 'figure', 'aim'));
  for (const file of files)
    for (const row of await measure(file)) {
      console.log(describe(row));
      // Sets only the exit code, so the remaining rows are still measured and printed.
      if (!isMet(row)) process.exitCode = 1;
    }
} finally {
  await endServices();
  rmSync(folder, { recursive: true });
}

async function measure(file: string): Promise<BenchRow[]> {
  const program = file.startsWith('src')
    ? await bundleBench(file, path.join(folder, `${path.basename(file)}.mjs`))
    : path.join(REPOSITORY, file);
  const measuring = fork(path.join(import.meta.dirname, 'benchProcess.ts'), [program]);
  // Resolves to null, so a child that exits without sending its rows ends the race and is reported
  // as failed, instead of being waited for forever.
  const ended = once(measuring, 'exit').then(() => null);
  const answer = await Promise.race([once(measuring, 'message'), ended]);
  if (!answer) throw new Error(`${file} has failed.`);
  await ended;
  return answer[0];
}

function describe(row: BenchRow): string {
  const verdict = isMet(row) ? '' : 'missed';
  if ('count' in row)
    return line(row.what, '', '', `${Number(row.count.toFixed(2))}`, `${row.aim}`, verdict);
  const times = [row.floorMs, row.ms].map((ms) => `${ms.toFixed(1)} ms`);
  return line(row.what, ...times, (row.ms / row.floorMs).toFixed(2), `${row.aim}`, verdict);
}

function isMet(row: BenchRow): boolean {
  // Without a count, the ratio to the floor decides: 20 ms over a floor of 10 ms gives 2, which
  // still meets an aim of 2.
  return ('count' in row ? row.count : row.ms / row.floorMs) <= row.aim;
}

function line(what: string, ...values: string[]): string {
  return what.padEnd(66) + values.map((value) => value.padStart(12)).join('');
}
