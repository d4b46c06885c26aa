const MOST_IN_A_REQUEST = 500;

/**
 * Reads what was named as changed. One request at a time: an older answer never overtakes a newer
 * one, and a flood is read in bulk.
 */
export class NamedReader {
  readonly #read: (ids: string[]) => Promise<void>;
  readonly #named = new Set<string>();
  #isReading = false;

  constructor(read: (ids: string[]) => Promise<void>) {
    this.#read = read;
  }

  add(...ids: string[]): void {
    for (const id of ids) this.#named.add(id);
    if (!this.#isReading) void this.#readAll();
  }

  stop(): void {
    this.#named.clear();
  }

  async #readAll(): Promise<void> {
    this.#isReading = true;
    while (this.#named.size > 0) {
      const ids = [...this.#named].slice(0, MOST_IN_A_REQUEST);
      for (const id of ids) this.#named.delete(id);
      await this.#read(ids);
    }
    this.#isReading = false;
  }
}
