import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { runJob } from '../supabase/tests/sender.fixture.ts';
import { ownBackend } from '../test/backend.ts';
import { isDue, startJobs } from './jobs.ts';

const functionsFolder = mkdtempSync(path.join(tmpdir(), 'halu-functions-'));
const backend = await ownBackend({ functionsFolder });
const sql = (text: string) => backend.database.asOwner((query) => query(text));

test('a job is due exactly in the seconds that its schedule names', () => {
  const monday = Date.UTC(2026, 2, 2, 3, 10) / 1000;
  const schedules = ['* * * * *', '*/5 * * * *', '10 3 * * 1', '0,10 3 * 3 *', '15 seconds'];
  for (const schedule of schedules) {
    expect(isDue(schedule, monday), schedule).toBe(true);
    expect(isDue(schedule, monday + 1), schedule).toBe(false);
  }
  for (const schedule of ['*/20 * * * *', '10 4 * * *', '10 3 1 * *', '10 3 * * 0'])
    expect(isDue(schedule, monday), schedule).toBe(false);
});

test('scheduled SQL runs at the start and repeatedly, even if another job fails', async () => {
  const complaints = vi.spyOn(console, 'error').mockReturnValue();
  await sql(`
    create table public.runs (at timestamptz);
    select cron.schedule('broken', '1 seconds', 'select 1 / 0');
    select cron.schedule('count', '1 seconds', 'insert into public.runs values (now())');
  `);
  await expect(sql(`select cron.schedule('odd', 'sometimes', '')`)).rejects.toThrow('schedule');

  onTestFinished(await startJobs(backend.database));
  await expect.poll(async () => (await sql('select from public.runs')).length).toBeGreaterThan(1);
  expect(complaints.mock.calls[0]?.[0]).toContain('"broken"');
});

test('the log of past job runs is deleted after a day', async () => {
  await sql(`insert into cron.job_run_details (command, start_time)
    values ('old', now() - interval '25 hours'), ('new', now())`);
  await runJob(backend, 'notes of past runs');
  expect(await sql('select command from cron.job_run_details')).toEqual([{ command: 'new' }]);
});

test('the database calls a function with the server secret, and users cannot do so', async () => {
  const received = vi.fn();
  vi.stubGlobal('received', received);
  mkdirSync(path.join(functionsFolder, 'clean-up'));
  writeFileSync(
    path.join(functionsFolder, 'clean-up/handler.ts'),
    `export async function handle(request, settings) {
      const isKnown = request.headers.get('authorization') === 'Bearer ' + settings.SERVER_SECRET;
      received(isKnown, await request.json());
      return new Response();
    }`,
  );
  await sql(`select public.invoke_function('clean-up', '{"bucket": "media"}')`);
  await expect.poll(() => received.mock.calls).toEqual([[true, { bucket: 'media' }]]);

  const asha = await backend.signedIn('asha');
  const refused = await asha.rpc('invoke_function', { p_name: 'clean-up' });
  expect(refused.error?.code).toBe('42501');
});
