/**
 * Returns a function that does the work, but only one run at a time. All calls during a run share
 * the next run, which includes everything that has happened until then.
 */
export function coalesced(work: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined;
  let next: Promise<void> | undefined;

  function run(): Promise<void> {
    next = undefined;
    running = work().finally(() => {
      running = undefined;
    });
    return running;
  }

  return () => {
    if (running) next ??= running.then(run, run);
    return next ?? run();
  };
}
