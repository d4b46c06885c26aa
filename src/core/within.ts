/** Waits for work that may fail or take for ever, but not longer than this. */
export async function within(limitMs: number, work: PromiseLike<unknown>): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise((resolve) => {
    timer = setTimeout(resolve, limitMs);
  });
  // Nobody can act on its failure.
  await Promise.race([Promise.resolve(work).catch(() => {}), limit]);
  clearTimeout(timer);
}
