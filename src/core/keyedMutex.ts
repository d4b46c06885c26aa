/** Runs work with the same key one after another, in the order of the calls. */
export class KeyedMutex {
  #last = new Map<string, Promise<unknown>>();

  run<T>(key: string, work: () => Promise<T>): Promise<T> {
    const result = (this.#last.get(key) ?? Promise.resolve()).then(work);
    const last = result
      .catch(() => {})
      .then(() => {
        if (this.#last.get(key) === last) this.#last.delete(key);
      });
    this.#last.set(key, last);
    return result;
  }

  /**
   * Runs work under all of these keys. They are always locked in the same order, so that two calls
   * never wait for each other.
   */
  runAll<T>(keys: string[], work: () => Promise<T>): Promise<T> {
    const locked = [...keys].sort().reduceRight((inner, key) => () => this.run(key, inner), work);
    return locked();
  }
}
