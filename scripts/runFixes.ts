import { runSteps } from './runSteps.ts';

// Regenerates all generated files, and formats everything.
runSteps({
  'Types of the addresses': 'expo customize tsconfig.json',
  // Comes before the next step, which formats its file with Biome.
  'Rules for imports': 'node scripts/writeImportRules.ts',
  'Types of the backend': 'node scripts/generateDatabaseTypes.ts',
  Format: 'biome check --write .',
});
