/**
 * Returns a function that runs one piece of work after another. Errors are passed to `complain` and
 * don't stop later work.
 */
export function takingTurns(complain: (error: Error) => void) {
  let last = Promise.resolve();
  return (work: () => unknown): Promise<void> => {
    last = last.then(work).then(() => {}, complain);
    return last;
  };
}
