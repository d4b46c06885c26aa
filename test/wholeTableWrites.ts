import pg from 'pg';

/**
 * Returns the updates and deletes without a condition that procedures have run. The hosted service
 * refuses these. If a whole table is meant, the statement needs "where true".
 */
export async function findWholeTableWrites(databaseUrl: string): Promise<string[]> {
  const client = new pg.Client(databaseUrl);
  await client.connect();
  try {
    await client.query('create extension if not exists pg_stat_statements');
    const { rows } = await client.query<{ query: string }>(
      `select query from pg_stat_statements
       where dbid = (select oid from pg_database where datname = current_database())
         and not toplevel and query ~* '^\\s*(update|delete)\\M' and query !~* '\\mwhere\\M'`,
    );
    return rows.map(({ query }) => query);
  } finally {
    await client.end();
  }
}
