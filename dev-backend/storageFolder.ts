import { createWriteStream, mkdirSync, rmSync } from 'node:fs';
import { type FileHandle, open, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { Refusal } from './http.ts';

/**
 * The contents of the stored files, each under a random version. The names that people choose never
 * become paths, so none is too long, leads out of the folder or clashes with another.
 */
export class StorageFolder {
  #kept: string;
  #incoming: string;

  constructor(folder: string) {
    this.#kept = folder;
    this.#incoming = path.join(folder, 'incoming');
    // Removes incomplete files that a killed server has left behind.
    rmSync(this.#incoming, { recursive: true, force: true });
    mkdirSync(this.#incoming, { recursive: true });
  }

  /** Receives a file and returns its size. Call `keep` to store it, and `discard` in any case. */
  async receive(version: string, content: AsyncIterable<Buffer>, limit: number): Promise<number> {
    const file = createWriteStream(path.join(this.#incoming, version));
    await pipeline(upTo(limit, content), file);
    return file.bytesWritten;
  }

  async keep(version: string) {
    await rename(path.join(this.#incoming, version), path.join(this.#kept, version));
  }

  /** Removes a received file, unless it was kept. */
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
