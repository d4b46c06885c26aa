import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach } from 'vitest';
import { failOnWarnings } from './warnings.ts';

// Benchmarks load this file, too.
if (process.env.VITEST) failOnWarnings();

// Without a key, code that is loaded without a backend would log that only the demo works.
process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY ??= 'no-backend';

if (typeof document !== 'undefined') {
  const { cleanup, configure } = await import('@testing-library/react');
  // On a busy machine, a screen can appear later than after the default second.
  configure({ asyncUtilTimeout: 15_000 });

  // Components that are still mounted would render once more while the page is being removed. So
  // unmount them first, and wait for React's last task. This needs the real `setImmediate`, because
  // a test may have left fake timers behind.
  const { setImmediate } = globalThis;
  afterEach(async () => {
    cleanup();
    await new Promise((resolve) => void setImmediate(resolve));
  });
}

// The device for code that is loaded without the whole app. It never fails and never dies.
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
