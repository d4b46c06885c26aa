/** One line of `npm run bench`. */
export type BenchRow = TimedRow | CountedRow;

/** Requests, bytes, rows or a ratio of two such counts: they hold on a busy machine, too. */
export interface CountedRow {
  what: string;
  count: number;
  /** Highest good count. */
  aim: number;
}

/** What we need, beside the least that it could take. */
export interface TimedRow {
  what: string;
  floorMs: number;
  ms: number;
  /** Highest good ratio of the two. */
  aim: number;
}

/** Measures both in turns, so that a busy machine slows them alike, and takes the middle of each. */
export async function compare(
  what: string,
  aim: number,
  floor: () => unknown,
  work: () => unknown,
  turns = 15,
  clock = () => performance.now(),
): Promise<TimedRow> {
  const [floors, works]: [number[], number[]] = [[], []];
  for (let turn = 0; turn < turns; turn++) {
    floors.push(await time(floor, clock));
    works.push(await time(work, clock));
  }
  return { what, aim, floorMs: middle(floors), ms: middle(works) };
}

async function time(work: () => unknown, clock: () => number): Promise<number> {
  const start = clock();
  await work();
  return clock() - start;
}

/** A clock that runs only while this thread computes: not while it waits for a server, or its turn. */
export function processorMs(): number {
  const { user, system } = process.threadCpuUsage();
  return (user + system) / 1000;
}

export const middle = (times: number[]): number =>
  times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;
