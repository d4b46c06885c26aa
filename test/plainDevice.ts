import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

/** One device for code that is loaded without the whole app; the returned function ends it. */
export function providePlainDevice(): () => void {
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-test-'));
  const end = new AbortController();
  Object.assign(globalThis, {
    thisDevice: {
      folder,
      values: new Map(),
      secrets: new Map(),
      step: async <T>(work: () => T | Promise<T>) => work(),
      over: end.signal,
    } satisfies typeof thisDevice,
  });
  return () => {
    end.abort();
    rmSync(folder, { recursive: true, force: true });
  };
}
