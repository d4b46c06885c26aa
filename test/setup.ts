import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach } from 'vitest';
import { failOnWarnings } from './warnings.ts';

// The benchmark loads this file too.
if (process.env.VITEST) failOnWarnings();

// Code that is loaded without a backend would say that only the demo works.
process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY ??= 'no-backend';

if (typeof document !== 'undefined') {
  const { cleanup, configure } = await import('@testing-library/react');
  // A busy machine draws a screen later than the second that is waited by itself.
  configure({ asyncUtilTimeout: 15_000 });

  // What is still mounted would draw itself once more while the page is being taken away. It goes
  // first, and React's last turn is waited for; a test may have left faked timers behind.
  const { setImmediate } = globalThis;
  afterEach(async () => {
    cleanup();
    await new Promise((resolve) => void setImmediate(resolve));
  });
}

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
