/*
 * Asks the database's own catalogue about its shape, without calling any procedure of the app. The
 * first test compares the generated types file with a fresh description of the migrated database.
 * The second runs one SQL question for each forbidden kind of table, view, policy or function. A
 * question selects the names of offenders, so an empty answer means that the rule holds, and a
 * failure prints the names.
 */
import { readFileSync } from 'node:fs';
import pg from 'pg';
import { expect, onTestFinished, test } from 'vitest';
import { describeDatabase, TYPES_FILE } from '../../scripts/generateDatabaseTypes.ts';
import { askService } from '../../test/askService.ts';

test('the generated types match the database that the migrations create', async () => {
  const types = await describeDatabase(await askService('database'));
  expect(readFileSync(TYPES_FILE, 'utf8'), 'npm run fix writes it anew').toBe(types);
});

/**
 * Both fragments end inside a where clause, so a question continues them with "and". The aliases c
 * and f exist for privilege checks by oid, which also tell apart two functions with one name. The
 * kinds are tables, partitioned tables, views and materialized views.
 */
const OUR_TABLES = `pg_class c where relnamespace = 'public'::regnamespace and relkind in ('r', 'p', 'v', 'm')`;
const OUR_FUNCTIONS = `pg_proc f where pronamespace = 'public'::regnamespace`;

// Options that were never set are null in the catalogue, and coalesce turns that into false, so
// such a view or function is reported instead of slipping through. A privilege check with a
// comma-separated list is true if one of the listed privileges is held.
test.each([
  [
    'a table without row security',
    `select relname from ${OUR_TABLES} and relkind in ('r', 'p') and not relrowsecurity`,
  ],
  [
    'a view that shows more than its reader may read',
    `select relname from ${OUR_TABLES} and relkind in ('v', 'm')
      and has_any_column_privilege('authenticated', c.oid, 'select')
      and not coalesce('security_invoker=true' = any (reloptions), false)`,
  ],
  [
    'a table for those who are not signed in',
    `select relname from ${OUR_TABLES} and (
      has_any_column_privilege('anon', c.oid, 'select, insert, update, references')
      or has_table_privilege('anon', c.oid, 'delete, truncate, trigger'))`,
  ],
  [
    'a function for them, but whether a name is free, and what comes before every request',
    `select proname from ${OUR_FUNCTIONS}
      and has_function_privilege('anon', f.oid, 'execute')
      and proname not in ('username_available', 'take_place')`,
  ],
  [
    'a rule that lets them at files or topics',
    `select policyname from pg_policies where roles && '{anon, public}'`,
  ],
  [
    // See public.spend.
    'a function that changes or charges something, and answers with rows',
    `select proname from ${OUR_FUNCTIONS} and provolatile = 'v'
      and has_function_privilege('authenticated', f.oid, 'execute')
      and (proretset or exists (select from pg_type t where t.oid = prorettype and typtype = 'c'))`,
  ],
  [
    'a function with the rights of its owner and the search path of its caller',
    `select proname from ${OUR_FUNCTIONS}
      and prosecdef and not coalesce('search_path=""' = any (proconfig), false)`,
  ],
  [
    // The API refuses every call that matches both forms, so all installed apps would fail.
    'a procedure in two forms',
    `select proname from ${OUR_FUNCTIONS} group by proname having count(*) > 1`,
  ],
  [
    // post_story is an exception, because it locks nothing of other people and can have thousands
    // of recipients.
    'a procedure that begins its work, and may lock, before it has measured what it was sent',
    `select proname from ${OUR_FUNCTIONS}
      and provolatile = 'v' and has_function_privilege('authenticated', f.oid, 'execute')
      and proname <> 'post_story' and exists (
        select from pg_type where pg_type.oid = any (proargtypes) and typlen < 0 and typtype <> 'd'
      )`,
  ],
])('the database does not contain %s', async (_, question) => {
  const catalogue = new pg.Client(await askService('database'));
  await catalogue.connect();
  onTestFinished(() => catalogue.end());
  // Comparing the rows, not their count, puts the offending names into the failure message.
  expect((await catalogue.query(question)).rows).toEqual([]);
});
