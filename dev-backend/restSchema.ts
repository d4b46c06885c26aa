import type { Database, Statement } from './database.ts';

/** The tables, foreign keys and procedures in the schema "public" that requests can use. */
export interface Schema {
  tables: Map<string, Table>;
  foreignKeys: ForeignKey[];
  /** By name. Several procedures can have the same name and different parameters. */
  procedures: Map<string, Procedure[]>;
  /** Runs before each request, in its transaction and with the caller's rights. */
  preRequest: Statement | null;
}

export interface Table {
  columns: string[];
  primaryKey: string[];
}

export interface ForeignKey {
  name: string;
  table: string;
  target: string;
  /** Pairs of a column and the column that it refers to. */
  columns: [string, string][];
  /** Whether at most one row of the table refers to each row of the target. */
  isUnique: boolean;
}

export interface Procedure {
  parameters: { name: string; type: string; isOptional: boolean }[];
  isVoid: boolean;
  /** Returns any number of values or rows, instead of exactly one. */
  isSet: boolean;
  /** Returns rows with columns, instead of single values. */
  hasColumns: boolean;
  /** Is declared "stable" or "immutable". */
  isReadOnly: boolean;
}

/**
 * Answers questions about the schema, which is read again after a change. A request can be faster
 * than the notification of a change, so a question that fails is retried with a newly read schema.
 */
export async function watchSchema(database: Database) {
  let known: Promise<Schema> | null = null;
  const stop = await database.listen('schema', () => {
    known = null;
  });

  async function ask<Answer>(question: (schema: Schema) => Answer): Promise<Answer> {
    try {
      if (known) return question(await known);
    } catch {
      // Retried below with a newly read schema.
    }
    known = readSchema(database);
    return question(await known);
  }
  return { ask, stop };
}

async function readSchema(database: Database): Promise<Schema> {
  const [found] = await database.asOwner((query) => query<Catalogue>(CATALOGUE));
  if (!found) throw new Error('The catalogue could not be read.');
  const { tables, foreignKeys, procedures, preRequest } = found;
  return {
    tables: new Map(tables.map((table) => [table.name, table])),
    foreignKeys,
    procedures: Map.groupBy(procedures, ({ name }) => name),
    preRequest: preRequest ? { text: `select ${preRequest}()` } : null,
  };
}

interface Catalogue {
  tables: (Table & { name: string })[];
  foreignKeys: ForeignKey[];
  procedures: (Procedure & { name: string })[];
  preRequest: string | null;
}

const CATALOGUE = `
with tables as (
  select relname as name,
    (select json_agg(attname) from pg_attribute
      where attrelid = c.oid and attnum > 0 and not attisdropped) as columns,
    (select coalesce(json_agg(attname order by place), '[]')
      from pg_constraint, unnest(conkey) with ordinality as key (number, place)
      join pg_attribute on attnum = number
      where conrelid = c.oid and contype = 'p' and attrelid = c.oid) as "primaryKey"
  from pg_class c
  where relnamespace = 'public'::regnamespace and relkind in ('r', 'p', 'v')
), foreign_keys as (
  select conname as name, c.relname as table, t.relname as target,
    (select json_agg(json_build_array(a.attname, b.attname))
      from unnest(conkey, confkey) as key (own, other)
      join pg_attribute a on a.attrelid = c.oid and a.attnum = own
      join pg_attribute b on b.attrelid = t.oid and b.attnum = other) as columns,
    exists (select from pg_constraint k
      where k.conrelid = c.oid and k.contype in ('p', 'u')
        and k.conkey <@ f.conkey and f.conkey <@ k.conkey) as "isUnique"
  from pg_constraint f
  join pg_class c on c.oid = conrelid
  join pg_class t on t.oid = confrelid
  where contype = 'f' and connamespace = 'public'::regnamespace
), procedures as (
  select proname as name, prorettype = 'void'::regtype as "isVoid", proretset as "isSet",
    provolatile <> 'v' as "isReadOnly",
    typtype = 'c' or coalesce(proargmodes && '{o,b,t}', false) as "hasColumns",
    (select coalesce(json_agg(json_build_object(
        'name', name, 'type', format_type(type, null),
        'isOptional', place > pronargs - pronargdefaults)), '[]')
      from unnest(proargtypes::oid[], proargnames[:pronargs])
        with ordinality as parameter (type, name, place)) as parameters
  from pg_proc join pg_type on pg_type.oid = prorettype
  where pronamespace = 'public'::regnamespace and prokind = 'f'
)
select
  (select coalesce(json_agg(t), '[]') from tables t) as tables,
  (select coalesce(json_agg(f), '[]') from foreign_keys f) as "foreignKeys",
  (select coalesce(json_agg(p), '[]') from procedures p) as procedures,
  (select split_part(setting, '=', 2) from pg_db_role_setting, unnest(setconfig) setting
    where setrole = 'authenticator'::regrole and setting like 'pgrst.db_pre_request=%'
      and setdatabase in (0, (select oid from pg_database where datname = current_database()))
    order by setdatabase desc limit 1) as "preRequest"`;
