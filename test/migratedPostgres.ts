/*
 * Keeps a migrated database folder between runs, named after a hash of the files that shape it. A
 * changed file gives a new name, and so a new migration. Each start then uses a throwaway server
 * made from the kept folder.
 */
import { createHash } from 'node:crypto';
import {
  existsSync,
  globSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import path from 'node:path';
import { createDatabase, migrate } from '../dev-backend/database.ts';
import { POSTGRES_HOME, startPostgres, startThrowawayPostgres } from '../dev-backend/postgres.ts';
import { REPOSITORY } from './bundle.ts';

/** The database to copy. Nobody may be connected to it. */
export const MIGRATED = 'migrated';

const SOURCES = [
  'dev-backend/{database,postgres}.ts',
  'dev-backend/bootstrap/*.sql',
  'supabase/migrations/*.sql',
];
const PREFIX = 'for-tests-';
const DAY_MS = 24 * 3600_000;

/**
 * Starts a server with a migrated database. Migrates only if a migration has changed, and otherwise
 * copies the result of an earlier run.
 */
export async function startMigratedPostgres() {
  const kept = path.join(POSTGRES_HOME, PREFIX + hashSources());
  if (!existsSync(kept)) await prepare(kept);
  return startThrowawayPostgres(kept);
}

async function prepare(folder: string) {
  // The process id keeps two runs that prepare at the same time out of each other's folder.
  const unfinished = `${folder}-${process.pid}`;
  const server = await startPostgres(unfinished);
  try {
    await migrate(await createDatabase(server.url, MIGRATED));
    // The server must stop before the rename, so that only a complete folder that nobody is
    // writing to gets the final name.
    await server.stop();
    removeOld();
    // If another process finished first, its folder stays and this one is deleted below.
    if (!existsSync(folder)) renameSync(unfinished, folder);
  } finally {
    // Needed when migrating fails. After a success, the renamed folder is no longer at this path,
    // which `force` ignores.
    await server.stop();
    rmSync(unfinished, { recursive: true, force: true });
  }
}

function removeOld() {
  for (const name of readdirSync(POSTGRES_HOME)) {
    const folder = path.join(POSTGRES_HOME, name);
    const isOld = Date.now() - statSync(folder).mtimeMs > DAY_MS;
    // The prefix protects everything else in this folder. Unfinished folders have it too, so those
    // of killed runs also go after a day.
    if (isOld && name.startsWith(PREFIX)) rmSync(folder, { recursive: true });
  }
}

function hashSources() {
  const hash = createHash('sha256');
  // Sorted, because the order of the files changes the hash.
  for (const file of globSync(SOURCES, { cwd: REPOSITORY }).sort())
    hash.update(readFileSync(path.join(REPOSITORY, file)));
  return hash.digest('hex').slice(0, 16);
}
