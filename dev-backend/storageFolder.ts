import { createWriteStream, mkdirSync, rmSync } from 'node:fs';
import { type FileHandle, open, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { Refusal } from './http.ts';

/**
 * The bytes of the stored files, each content under a random version of its own. The names that
 * people give never become paths, so none is too long, climbs out or clashes with another.
 */
export class StorageFolder {
  #kept: string;
  #incoming: string;

  constructor(folder: string) {
    this.#kept = folder;
    this.#incoming = path.join(folder, 'incoming');
    // What a server that was killed had not received completely.
    rmSync(this.#incoming, { recursive: true, force: true });
    mkdirSync(this.#incoming, { recursive: true });
  }

  /** Gives the size. What is received is then either kept or discarded. */
  async receive(version: string, content: AsyncIterable<Buffer>, limit: number): Promise<number> {
    const file = createWriteStream(path.join(this.#incoming, version));
    await pipeline(upTo(limit, content), file);
    return file.bytesWritten;
  }

  async keep(version: string) {
    await rename(path.join(this.#incoming, version), path.join(this.#kept, version));
  }

  /** Does nothing to what is kept. */
  async discard(version: string) {
    await rm(path.join(this.#incoming, version), { force: true });
  }

  async open(version: string): Promise<FileHandle> {
    return open(path.join(this.#kept, version));
  }

  async remove(version: string) {
    await rm(path.join(this.#kept, version), { force: true });
  }
}

async function* upTo(limit: number, content: AsyncIterable<Buffer>) {
  let size = 0;
  for await (const piece of content) {
    size += piece.length;
    if (size > limit)
      throw new Refusal(413, 'Payload too large', 'The object exceeded the maximum allowed size');
    yield piece;
  }
}
