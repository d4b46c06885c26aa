const MOST_IN_A_REQUEST = 500;

/**
 * Loads records that were reported as changed. It sends one request at a time, so that an older
 * response never replaces a newer one, and many changes are loaded together.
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
