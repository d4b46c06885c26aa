/** Work that runs one piece after another. A piece that fails is noted, and holds up no other. */
export function takingTurns(complain: (error: Error) => void) {
  let last = Promise.resolve();
  return (work: () => unknown): Promise<void> => {
    last = last.then(work).then(() => {}, complain);
    return last;
  };
}
