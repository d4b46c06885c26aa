/*
 * Brings up PostgreSQL, a migrated database and the backend, and hands back a text address and a
 * service_role key, which a separate process can pass on.
 */
import { createDatabase, migrate } from './database.ts';
import { startPostgres } from './postgres.ts';
import { startBackend } from './server.ts';

/** Starts the whole stand-in in the given folders, with a table and a bucket to write to. */
export async function startOn(postgresFolder: string, folder: string) {
  const postgres = await startPostgres(postgresFolder);
  const databaseUrl = await createDatabase(postgres.url, 'halu');
  await migrate(databaseUrl);
  const backend = await startBackend({ databaseUrl, folder });
  // Also runs on folders filled by an earlier start, so an existing table and bucket are kept.
  await backend.database.asOwner((query) =>
    query(`
      create table if not exists public.notes (id int primary key);
      grant all on public.notes to service_role;
      insert into storage.buckets (id, name) values ('notes', 'notes') on conflict do nothing`),
  );
  return {
    address: backend.address,
    key: backend.tokens.sign({ role: 'service_role' }),
    // The backend closes first, while its database still runs.
    async close() {
      await backend.close();
      await postgres.stop();
    },
  };
}
