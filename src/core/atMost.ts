import { steadyNow } from '@/platform/system/steadyClock';

/**
 * Does the work whenever it is asked for, but only so often within a while. Beyond that it is done
 * once more as soon as there is room again, so the last asking always counts.
 */
export function atMost(times: number, withinMs: number, work: () => void): () => void {
  let doneAt: number[] = [];
  let next: ReturnType<typeof setTimeout> | undefined;

  function run() {
    next = undefined;
    doneAt = [...doneAt, steadyNow()].slice(-times);
    work();
  }

  return () => {
    if (next) return;
    const earliest = doneAt.at(-times) ?? Number.NEGATIVE_INFINITY;
    const waitMs = earliest + withinMs - steadyNow();
    if (waitMs < 0) run();
    else next = setTimeout(run, waitMs);
  };
}
