/*
 * Runs the backend for development from the command line: opens a database, migrates it, starts
 * the server with the built or live web app, and prints the addresses. It then runs until a signal
 * ends it. A failure during the start prints its message and exits with code 1.
 */
import { rmSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { buildWeb } from '../scripts/buildWeb.ts';
import { serveLive } from '../scripts/serveLive.ts';
import { createDatabase, migrate } from './database.ts';
import { POSTGRES_HOME, removeData, startPostgres } from './postgres.ts';
import { startBackend } from './server.ts';

const FOLDER = path.join(import.meta.dirname, '.data');
const DATABASE = path.join(POSTGRES_HOME, 'data');
// Always the same port, because browsers keep the accounts of each address apart.
const PORT = Number(process.env.PORT ?? 4258);

start().catch((error) => {
  console.error(`\n${error.message}`);
  process.exit(1);
});

async function start() {
  const { values: options } = parseArgs({
    options: { fresh: { type: 'boolean' }, live: { type: 'boolean' } },
  });
  // Must come before the database opens. `FOLDER` also holds the signing secret, so earlier tokens
  // become invalid.
  if (options.fresh) {
    await removeData(DATABASE);
    rmSync(FOLDER, { recursive: true, force: true });
  }
  // Awaited only further below, so an asynchronous build can run while the database is prepared.
  const webFolder = options.live ? undefined : buildWeb();
  const { databaseUrl, stopDatabase } = await openDatabase();
  await migrate(databaseUrl);
  const backend = await startBackend({
    databaseUrl,
    folder: FOLDER,
    port: PORT,
    webFolder: await webFolder,
  });
  const live = options.live ? serveLive(backend.address, PORT + 1) : undefined;
  const [first, second] = live?.addresses ?? [
    backend.address,
    backend.address.replace('//', '//two.'),
  ];
  console.log(`
  Halu                  ${first}
  for a second person   ${second}
  emails and codes      ${backend.address}/mailbox
`);
  // Ctrl+C can arrive as two signals, because npm ends too.
  let isEnding = false;
  const end = async () => {
    if (isEnding) return;
    isEnding = true;
    live?.stop();
    // The backend closes its connections before the database stops.
    await backend.close();
    await stopDatabase();
    process.exit();
  };
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, end);
}

/** Uses the database server in DATABASE_URL, or starts the one that comes with the project. */
async function openDatabase() {
  const given = process.env.DATABASE_URL;
  // A server that was started elsewhere is left running at the end.
  if (given) return { databaseUrl: given, stopDatabase: async () => {} };
  const postgres = await startPostgres(DATABASE);
  return { databaseUrl: await createDatabase(postgres.url, 'halu'), stopDatabase: postgres.stop };
}
