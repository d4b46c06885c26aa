import { steadyNow } from '@/platform/system/steadyClock';

/**
 * Returns a function that does the work, but at most `times` times within `withinMs`. Calls beyond
 * that are combined into one, which is done as soon as the limit allows. So there is always a run
 * after the last call.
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
