/**
 * Work of which one run at a time is enough. Who asks while it runs gets the next run, which has
 * everything that happened until then, and shares it with all others who asked.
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
