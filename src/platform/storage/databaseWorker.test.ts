/*
 * Loads the database worker with a fake SQLite and a fake `self`, and sends it messages as a page
 * would. The first attempt to take the files fails, and the last answer shows whether the worker
 * tried again.
 */
import { expect, test, vi } from 'vitest';

/**
 * Hoisted, because vitest moves the mocks above ordinary declarations.
 */
const installOpfsSAHPoolVfs = vi.hoisted(() => vi.fn());
vi.mock('@sqlite.org/sqlite-wasm', () => ({ default: async () => ({ installOpfsSAHPoolVfs }) }));
vi.mock('@sqlite.org/sqlite-wasm/sqlite3.wasm', () => ({ default: '' }));
vi.mock('../inWorker', () => ({}));

test.each([
  ['NoModificationAllowedError', { result: undefined }],
  ['InvalidStateError', { result: undefined }],
  ['NotFoundError', { failure: 'NotFoundError: files' }],
])(
  'opening a database is retried while the previous page still holds its files: %s',
  async (name, answer) => {
    vi.useFakeTimers();
    const worker = { postMessage: vi.fn(), onmessage: async (_: { data: string[] }) => {} };
    vi.stubGlobal('self', worker);
    // Each case needs a fresh module, which sets `onmessage` on the new `self`.
    vi.resetModules();
    await import('./databaseWorker');
    installOpfsSAHPoolVfs.mockRejectedValueOnce(new DOMException('files', name)).mockResolvedValue({
      reserveMinimumCapacity: async () => {},
      OpfsSAHPoolDb: class {
        exec() {}
      },
    });
    await worker.onmessage({ data: ['start'] });
    const opened = worker.onmessage({ data: ['open', 'chats', '.chats'] });
    // Exactly one retry pause. An error of another kind is answered without it.
    await vi.advanceTimersByTimeAsync(50);
    await opened;
    expect(worker.postMessage).toHaveBeenLastCalledWith(answer);
    vi.useRealTimers();
  },
);
