/**
 * Returns a function that runs the work it receives one after another. A failure is passed to
 * `complain` and doesn't stop the work after it.
 */
export function takingTurns(complain: (error: Error) => void) {
  let last = Promise.resolve();
  return (work: () => unknown): Promise<void> => {
    last = last.then(work).then(() => {}, complain);
    return last;
  };
}
