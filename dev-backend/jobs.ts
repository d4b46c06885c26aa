import type { Database } from './database.ts';

interface Job {
  name: string;
  schedule: string;
  command: string;
}

/** Runs what migrations have scheduled with `cron.schedule`. The returned function stops it. */
export async function startJobs(database: Database): Promise<() => void> {
  const jobs = await database.asOwner((query) =>
    query<Job>('select jobname as name, schedule, command from cron.job'),
  );
  const running = new Set<Job>();

  async function run(job: Job) {
    if (running.has(job)) return;
    running.add(job);
    try {
      await database.asOwner((query) => query(job.command));
    } catch (error) {
      console.error(`[Backend] The job "${job.name}" has failed.`, error);
    }
    running.delete(job);
  }

  // Run all jobs at the start too, because this machine may always be off at their set times.
  for (const job of jobs) run(job);

  let second = currentSecond();
  const timer = setInterval(() => {
    // Timers can be late, but no second may be skipped.
    while (second < currentSecond()) {
      second++;
      for (const job of jobs) if (isDue(job.schedule, second)) run(job);
    }
  }, 1000);
  return () => clearInterval(timer);
}

const currentSecond = () => Math.floor(Date.now() / 1000);

/** Accepts the forms "15 seconds" and "minute hour day month weekday", in UTC. */
export function isDue(schedule: string, second: number): boolean {
  const [, interval] = schedule.match(/^(\d+) seconds$/) ?? [];
  if (interval) return second % Number(interval) === 0;

  const time = new Date(second * 1000);
  const now = [
    time.getUTCMinutes(),
    time.getUTCHours(),
    time.getUTCDate(),
    time.getUTCMonth() + 1,
    time.getUTCDay(),
  ];
  const fits = (field: string, value = 0) =>
    field.startsWith('*')
      ? value % Number(field.slice(2) || 1) === 0
      : field.split(',').map(Number).includes(value);
  return second % 60 === 0 && schedule.split(' ').every((field, i) => fits(field, now[i]));
}
