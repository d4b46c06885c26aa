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

/**
 * Measures both in turns, so that a busy machine slows them alike, and takes the middle of each. The
 * first turns run cold code: quick work needs more of them.
 */
export async function compare(
  what: string,
  aim: number,
  floor: () => unknown,
  work: () => unknown,
  turns = 15,
): Promise<TimedRow> {
  const [floors, works] = await inTurns(floor, work, turns, () => performance.now());
  return { what, aim, floorMs: middle(floors), ms: middle(works) };
}

/**
 * For work that waits for a server: only the time in which this thread computes. The least of each
 * counts, since on a busy machine what has waited finds its caches cold, and so would lose more.
 */
export async function compareComputing(
  what: string,
  aim: number,
  floor: () => unknown,
  work: () => unknown,
  turns: number,
): Promise<TimedRow> {
  const [floors, works] = await inTurns(floor, work, turns, () => {
    const { user, system } = process.threadCpuUsage();
    return (user + system) / 1000;
  });
  return { what, aim, floorMs: Math.min(...floors), ms: Math.min(...works) };
}

async function inTurns(
  floor: () => unknown,
  work: () => unknown,
  turns: number,
  clock: () => number,
) {
  async function time(measured: () => unknown): Promise<number> {
    const start = clock();
    await measured();
    return clock() - start;
  }
  const times: [number[], number[]] = [[], []];
  for (let turn = 0; turn < turns; turn++) {
    times[0].push(await time(floor));
    times[1].push(await time(work));
  }
  return times;
}

export const middle = (times: number[]): number =>
  times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;
