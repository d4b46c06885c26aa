import { runSteps } from './runSteps.ts';

// Regenerates all generated files, and formats everything.
runSteps({
  'Types of the addresses': 'expo customize tsconfig.json',
  'Types of the backend': 'node scripts/generateDatabaseTypes.ts',
  'Rules for imports': 'node scripts/writeImportRules.ts',
  Format: 'biome check --write .',
});
