import { runSteps } from './runSteps.ts';

// All checks that a change must pass, the quick ones first. With --soak, random tests run at their
// full length.
const CHECKS = {
  'Types of the addresses': 'expo customize tsconfig.json',
  Types: 'tsc --noEmit',
  'Rules for imports': 'node scripts/writeImportRules.ts',
  'Format and lint': 'biome ci .',
  'Server functions':
    'deno check --cached-only --node-modules-dir=manual supabase/functions/*/index.ts',
  Bundles: 'node scripts/buildBundles.ts',
  Tests: 'vitest run',
};

runSteps(CHECKS, process.argv.includes('--soak') ? { SOAK: '1' } : {});
