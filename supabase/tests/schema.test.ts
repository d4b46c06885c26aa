import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { describeDatabase, TYPES_FILE } from '../../scripts/generateDatabaseTypes.ts';
import { askService } from '../../test/askService.ts';

test('the compiler knows the database as the migrations make it', async () => {
  const types = await describeDatabase(await askService('database'));
  expect(readFileSync(TYPES_FILE, 'utf8'), 'npm run fix writes it anew').toBe(types);
});
