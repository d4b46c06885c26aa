import { rmSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { buildWeb } from '../scripts/buildWeb.ts';
import { createDatabase, migrate } from './database.ts';
import { POSTGRES_HOME, startPostgres } from './postgres.ts';
import { startBackend } from './server.ts';

const FOLDER = path.join(import.meta.dirname, '.data');
const DATABASE = path.join(POSTGRES_HOME, 'data');
// Always the same one: the browser keeps the accounts of each address apart.
const PORT = Number(process.env.PORT ?? 4258);

const { values: options } = parseArgs({ options: { fresh: { type: 'boolean' } } });
if (options.fresh)
  for (const place of [FOLDER, DATABASE]) rmSync(place, { recursive: true, force: true });

const given = process.env.DATABASE_URL;
const postgres = given ? null : await startPostgres(DATABASE);
const databaseUrl = given ?? (await createDatabase(postgres?.url ?? '', 'halu'));
await migrate(databaseUrl);
const backend = await startBackend({
  databaseUrl,
  folder: FOLDER,
  port: PORT,
  webFolder: await buildWeb(),
});

console.log(`
  Halu                  ${backend.address}
  for a second person   ${backend.address.replace('//', '//two.')}
  mails and codes       ${backend.address}/mailbox
`);

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.on(signal, async () => {
    await backend.close();
    await postgres?.stop();
    process.exit();
  });
