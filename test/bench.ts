/** One line of `npm run bench`. */
export type BenchRow = TimedRow | CountedRow;

/** Requests, bytes, rows or a ratio of two such counts. A busy machine does not change them. */
export interface CountedRow {
  what: string;
  count: number;
  /** Highest acceptable count. */
  aim: number;
}

/** The time that our code takes, and the floor: the least time that the work could take. */
export interface TimedRow {
  what: string;
  floorMs: number;
  ms: number;
  /** Highest acceptable ratio of `ms` to `floorMs`. */
  aim: number;
}

/**
 * Measures both functions in turns, so that a busy machine slows both equally, and uses the median
 * of each. The first turns run code that is not optimized yet, so quick work needs more turns.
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
 * For work that waits for a server: measures only the CPU time of this thread, and uses the
 * minimum. On a busy machine, work finds cold caches after waiting, which would slow it more than
 * the floor.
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
