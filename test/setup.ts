import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

// One device for code that is loaded without the whole app. It never fails and never dies.
Object.assign(globalThis, {
  thisDevice: {
    folder: mkdtempSync(path.join(tmpdir(), 'plain-device-')),
    values: new Map(),
    secrets: new Map(),
    step: async <T>(work: () => T | Promise<T>) => work(),
    over: new AbortController().signal,
    foreground: { isOn: true, listeners: new Set() },
  } satisfies typeof thisDevice,
});
