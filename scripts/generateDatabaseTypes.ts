import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { generateTypescript, sortGeneratorMetadata } from '@supabase/postgrest-typegen/generation';
import { introspect } from '@supabase/postgrest-typegen/introspection';
import pg from 'pg';
import { MIGRATED, startMigratedPostgres } from '../test/migratedPostgres.ts';
import { ROOT } from './buildWeb.ts';

export const TYPES_FILE = path.join(ROOT, 'supabase/functions/_shared/schema.generated.ts');

/** Returns the TypeScript types of a migrated database. */
export async function describeDatabase(url: string): Promise<string> {
  const pool = new pg.Pool({ connectionString: url });
  // Connections stay open for a moment after `end`, and the server may stop first.
  pool.on('error', () => {});
  try {
    const schema = await introspect(pool, { includedSchemas: ['public'] });
    await addChoices(pool, schema);
    await seeThroughDomains(pool, schema);
    const types = await generateTypescript(sortGeneratorMetadata(schema), {
      detectOneToOneRelationships: true,
    });
    // After the type itself, there are only helpers that nobody uses.
    const [database] = types.split('\ntype DatabaseWithoutInternals');
    return execFileSync(
      path.join(ROOT, 'node_modules/.bin/biome'),
      ['format', `--stdin-file-path=${TYPES_FILE}`],
      {
        input: `// Written from the migrations by \`npm run fix\`.\n${database}`,
        encoding: 'utf8',
      },
    );
  } finally {
    await pool.end();
  }
}

/** A column with `check (role in ('admin', 'member'))` gets these words as its type. */
async function addChoices(pool: pg.Pool, schema: Awaited<ReturnType<typeof introspect>>) {
  const { rows } = await pool.query<{ table: string; check: string }>(
    `select relname as table, pg_get_constraintdef(pg_constraint.oid) as check
    from pg_constraint join pg_class on pg_class.oid = conrelid
    where contype = 'c' and connamespace = 'public'::regnamespace`,
  );
  for (const [index, { table, check }] of rows.entries()) {
    const [, name, list = ''] =
      /^CHECK \(\((\w+) = ANY \(ARRAY\[('[^\]]+)\]\)\)\)$/.exec(check) ?? [];
    const column = schema.columns.find((one) => one.table === table && one.name === name);
    if (column?.format !== 'text') continue;
    column.format = `${table}_${name}`;
    const enums = Array.from(list.matchAll(/'([^']*)'/g), ([, word = '']) => word);
    schema.types.push({
      id: -1 - index,
      name: column.format,
      format: column.format,
      schema: 'public',
      enums,
      attributes: [],
      comment: null,
      type_relation_id: null,
    });
  }
}

/** Replaces domains with their base types. To callers, a text of limited size is just a text. */
async function seeThroughDomains(pool: pg.Pool, schema: Awaited<ReturnType<typeof introspect>>) {
  const { rows } = await pool.query<{ id: number; base: number }>(
    `select oid::integer as id, typbasetype::integer as base from pg_type where typtype = 'd'`,
  );
  const bases = new Map(rows.map(({ id, base }) => [id, base]));
  for (const { args } of schema.functions)
    for (const one of args) one.type_id = bases.get(one.type_id) ?? one.type_id;
}

if (import.meta.main) {
  const server = await startMigratedPostgres();
  try {
    const url = Object.assign(new URL(server.url), { pathname: MIGRATED });
    writeFileSync(TYPES_FILE, await describeDatabase(url.href));
  } finally {
    await server.stop();
  }
}
