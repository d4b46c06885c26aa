import { runSteps } from './runSteps.ts';

// Writes anew what is generated, and formats everything.
runSteps({
  'Types of the addresses': 'expo customize tsconfig.json',
  'Types of the backend': 'node scripts/generateDatabaseTypes.ts',
  'Rules for imports': 'node scripts/writeImportRules.ts',
  Format: 'biome check --write .',
});
