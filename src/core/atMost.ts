/**
 * Does the work whenever it is asked for, but only so often within a while. Beyond that it is done
 * once more after the while, so the last asking always counts.
 */
export function atMost(times: number, withinMs: number, work: () => void): () => void {
  let doneAt: number[] = [];
  let next: ReturnType<typeof setTimeout> | undefined;

  function run() {
    next = undefined;
    doneAt = [...doneAt, Date.now()].slice(-times);
    work();
  }

  return () => {
    if (next) return;
    const earliest = doneAt.at(-times) ?? 0;
    if (Date.now() - earliest > withinMs) run();
    else next = setTimeout(run, withinMs);
  };
}
