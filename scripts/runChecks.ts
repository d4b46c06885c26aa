import { spawnSync } from 'node:child_process';

// Everything that must hold before a change lands, the quick ones first. With --soak, random tests
// run at their full length.
const CHECKS = {
  'Types of the addresses': 'expo customize tsconfig.json',
  Types: 'tsc --noEmit',
  'Format and lint': 'biome ci .',
  'Server functions':
    'deno check --cached-only --node-modules-dir=manual supabase/functions/*/index.ts',
  'Android bundle': 'expo export --platform android --output-dir .cache/android',
  Tests: 'vitest run',
};

const env = { ...process.env, CI: '1', EXPO_OFFLINE: '1' };
if (process.argv.includes('--soak')) Object.assign(env, { SOAK: '1' });

for (const [name, command] of Object.entries(CHECKS)) {
  console.log(`\n${name}`);
  const { status } = spawnSync(command, { shell: true, stdio: 'inherit', env });
  if (status !== 0) {
    console.error(`\nFailed: ${name}`);
    process.exit(1);
  }
}
