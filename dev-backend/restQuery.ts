/*
 * Builds the SQL text and parameters that `rest.ts` hands to the database. Reads and changes go
 * through a `Writer`, which opens a table under its own alias and then writes fields, conditions
 * and rows for it. Embedding makes this recursive, since a field can be a subselect with its own
 * filters and limit. Text and `values` belong together, so a statement must come from a single
 * `Writer`. Procedures are matched by parameter names instead and take their arguments as one JSON
 * parameter.
 */
import pg from 'pg';
import type { Statement } from './database.ts';
import { Refusal } from './http.ts';
import type { Schema } from './restSchema.ts';
import { type Embedded, malformed, readSelection, type Selection } from './restSelection.ts';

// Translates the official client's requests to SQL. Names must exist in the schema and are quoted,
// values are always parameters, and the result is one row with the finished JSON.

/** The hosted service never returns more rows, however many are requested. */
const MAX_ROWS = 1000;

/** `isCounted` adds the number of all matching rows, not only of those on the requested page. */
export function selectRows(
  schema: Schema,
  table: string,
  query: URLSearchParams,
  isCounted: boolean,
): Statement {
  const sql = new Writer(schema);
  const source = sql.open(table);
  const selection = readSelection(query);
  // Written once and used twice, so the page and the total share their parameters. The filter
  // id=eq.5 becomes t0."id" = $1 in both.
  const where = sql.where(source, selection);
  const total = isCounted ? `, (select count(*)::int from ${source.sql}${where}) as total` : '';
  const text = `with r as (${sql.rows(source, selection, where)}) select ${listOf('r')}${total} from r`;
  return { text, values: sql.values, isReadOnly: true };
}

export function insertRows(
  schema: Schema,
  table: string,
  query: URLSearchParams,
  body: unknown,
  onDuplicate: 'refuse' | 'keep' | 'replace',
): Statement {
  const sql = new Writer(schema);
  const target = sql.open(table);
  const { columns, rows } = sql.input(target, body);
  // PostgreSQL rejects empty parentheses here. Without them, each empty object inserts a row of
  // defaults.
  const places = columns.length ? `(${columns})` : '';
  let text = `insert into ${target.sql} ${places} select ${columns} from ${rows}`;

  if (onDuplicate !== 'refuse') {
    // Without `on_conflict`, the primary key decides what a duplicate is. `excluded` below is the
    // row that was to be inserted. Rows skipped by `do nothing` are also absent from the returned
    // rows.
    const key = query.get('on_conflict')?.split(',') ?? schema.tables.get(table)?.primaryKey ?? [];
    const changes = columns.map((column) => `${column} = excluded.${column}`);
    text += ` on conflict (${key.map((name) => sql.name(target, name))}) do `;
    text += onDuplicate === 'keep' || !changes.length ? 'nothing' : `update set ${changes}`;
  }
  return sql.change(text, target, readSelection(query));
}

export function updateRows(
  schema: Schema,
  table: string,
  query: URLSearchParams,
  body: unknown,
): Statement {
  const sql = new Writer(schema);
  const target = sql.open(table);
  const selection = readSelection(query);
  const { columns, rows } = sql.input(target, body);
  // An empty object changes nothing, and an empty `set ()` would be invalid SQL. The answer is
  // that of an update that matches no row.
  if (columns.length === 0)
    return { text: `select ${selection.fields ? `'[]'` : 'null'} as body, 0 as rows` };
  // The unqualified columns of the subselect are those of the JSON row, not of the target. It may
  // yield one row at most, so a list of several objects cannot be applied.
  const text = `update ${target.sql} set (${columns}) = (select ${columns} from ${rows})`;
  return sql.change(text + sql.restriction(target, selection, 'UPDATE'), target, selection);
}

export function deleteRows(schema: Schema, table: string, query: URLSearchParams): Statement {
  const sql = new Writer(schema);
  const target = sql.open(table);
  const selection = readSelection(query);
  const text = `delete from ${target.sql}${sql.restriction(target, selection, 'DELETE')}`;
  return sql.change(text, target, selection);
}

export function callProcedure(schema: Schema, name: string, body: unknown): Statement {
  const given = Object.keys(body ?? {});
  // An overload fits if its required parameters are all given and no unknown one is. With a
  // required and b optional, {a} and {a, b} fit, but {b} and {a, c} do not.
  const fitting = (schema.procedures.get(name) ?? []).filter(
    ({ parameters }) =>
      parameters.every((one) => one.isOptional || given.includes(one.name)) &&
      given.every((one) => parameters.some((parameter) => parameter.name === one)),
  );
  const [procedure] = fitting;
  const called = `public.${name}(${given.join(', ')})`;
  if (!procedure)
    throw new Refusal(404, 'PGRST202', `Could not find the function ${called} in the schema cache`);
  if (fitting.length > 1)
    throw new Refusal(300, 'PGRST203', `Could not choose the best candidate for ${called}`);

  // Omitted parameters are left out of the call, so that their SQL defaults apply.
  const parameters = procedure.parameters.filter((one) => given.includes(one.name));
  const types = parameters.map((one) => `${quote(one.name)} ${one.type}`);
  // An integer parameter a gives json_to_record($1) as input("a" integer). Without arguments, the
  // empty select supplies the one row for which the procedure is called.
  const input = types.length ? `json_to_record($1) as input(${types})` : '(select) as input';
  const values = types.length ? [JSON.stringify(body)] : [];
  const named = parameters.map((one) => `${quote(one.name)} => input.${quote(one.name)}`);
  const call = `public.${quote(name)}(${named})`;

  const { isVoid, isSet, hasColumns, isReadOnly } = procedure;
  if (isVoid) {
    // The call stands in the select list only to be executed. The status follows it because the
    // procedure may set it.
    const text = `select null as body, null as rows, ${call}, ${STATUS} from ${input}`;
    return { text, values, isReadOnly };
  }
  if (!isSet && !hasColumns) {
    // `to_json` of a null result is SQL null, which `rest.ts` would answer as having no content.
    // The fallback makes it the JSON text null.
    const value = `coalesce(to_json(${call}), 'null')::text`;
    const text = `select ${value} as body, null as rows, ${STATUS} from ${input}`;
    return { text, values, isReadOnly };
  }
  // Composite results are spread into columns, while plain values stay in the single column
  // answer. A set of numbers thus becomes [1,2] instead of a list of objects.
  const rows = `select answer${hasColumns ? '.*' : ''} from ${input}, ${call} as answer limit ${MAX_ROWS}`;
  const result = isSet
    ? listOf(hasColumns ? 'r' : 'r.answer')
    : 'to_json(r)::text as body, null as rows';
  return { text: `with r as (${rows}) select ${result}, ${STATUS} from r`, values, isReadOnly };
}

/** Lets a procedure set the status of its response, and so refuse without undoing its writes. */
const STATUS = `nullif(current_setting('response.status', true), '')::int as status`;

/**
 * `json_agg` gives null when there are no rows, hence the fallback to an empty list.
 */
const listOf = (item: string) =>
  `coalesce(json_agg(${item}), '[]')::text as body, count(*)::int as rows`;

/** A table as it is used in one place of a statement. */
interface Source {
  table: string;
  alias: string;
  sql: string;
}

/** Builds the parts of one statement and collects its values. */
class Writer {
  readonly values: unknown[] = [];
  #schema: Schema;
  /**
   * Gives each use of a table a new alias, t0, t1 and so on, so that a table can be embedded in
   * itself.
   */
  #opened = 0;

  constructor(schema: Schema) {
    this.#schema = schema;
  }

  open(table: string): Source {
    if (!this.#schema.tables.has(table))
      throw new Refusal(
        404,
        'PGRST205',
        `Could not find the table 'public.${table}' in the schema cache`,
      );
    const alias = `t${this.#opened++}`;
    return { table, alias, sql: `public.${quote(table)} as ${alias}` };
  }

  /**
   * Column names from a request enter the SQL through this check, including those in filters,
   * orders and `on_conflict`.
   */
  name({ table }: Source, column: string): string {
    if (!this.#schema.tables.get(table)?.columns.includes(column))
      throw new Refusal(400, '42703', `column ${table}.${column} does not exist`);
    return quote(column);
  }

  rows(source: Source, selection: Selection, where: string): string {
    const order = selection.order?.split(',').map((rule) => this.#order(source, rule));
    // A limit of 5000 becomes 1000, and 20 stays 20. For embedded tables it applies to each outer
    // row separately.
    const limit = Math.min(wholeNumber(selection.limit ?? `${MAX_ROWS}`), MAX_ROWS);
    return [
      `select ${this.#fields(source, selection)} from ${source.sql}${where}`,
      order ? `order by ${order}` : '',
      `limit ${this.#value(limit)}`,
      selection.offset ? `offset ${this.#value(wholeNumber(selection.offset))}` : '',
    ].join(' ');
  }

  where(source: Source, { filters }: Selection, joins: string[] = []): string {
    const tests = filters.map(([name, test]) =>
      this.#test(`${source.alias}.${this.name(source, name)}`, test),
    );
    const all = [...joins, ...tests];
    return all.length ? ` where ${all.join(' and ')}` : '';
  }

  /** Condition of a change. Without a filter it is refused, as on the hosted service. */
  restriction(target: Source, selection: Selection, command: string): string {
    // Only filters count, so that a request without them cannot change the whole table.
    if (selection.filters.length === 0)
      throw new Refusal(400, '21000', `${command} requires a WHERE clause`);
    return this.where(target, selection);
  }

  /** The rows to store, with their columns. A column that is missing in a row is null there. */
  input(target: Source, body: unknown) {
    const rows = [body].flat();
    if (!rows.every((row) => typeof row === 'object' && row !== null))
      throw new Refusal(400, 'PGRST102', 'The body must be an object or a list of objects.');
    // The union of all keys: [{"a":1},{"b":2}] stores the rows (1, null) and (null, 2).
    const names = new Set(rows.flatMap(Object.keys));
    return {
      columns: [...names].map((name) => this.name(target, name)),
      rows: `json_populate_recordset(null::public.${quote(target.table)}, ${this.#value(JSON.stringify(rows))})`,
    };
  }

  /** Completes the statement of a change, which returns the changed rows if they are requested. */
  change(text: string, target: Source, selection: Selection): Statement {
    if (selection.order || selection.limit || selection.offset)
      throw malformed('A change cannot be sorted or limited.');
    // Without `returning` the statement yields no row, which `rest.ts` answers with a status
    // alone.
    if (!selection.fields) return { text, values: this.values };
    const rows = `${text} returning ${this.#fields(target, selection)}`;
    return { text: `with r as (${rows}) select ${listOf('r')} from r`, values: this.values };
  }

  #fields(source: Source, { fields }: Selection): string {
    if (!fields) return `${source.alias}.*`;
    return fields
      .map(({ name, alias, embedded }) => {
        if (embedded) return `(${this.#embedded(source, name, embedded)}) as ${quote(alias)}`;
        if (name === '*') return `${source.alias}.*`;
        return `${source.alias}.${this.name(source, name)} as ${quote(alias)}`;
      })
      .join(', ');
  }

  /**
   * Writes a subselect that refers to the alias of the outer row. If notes.author_id points to
   * people.id, embedding people in notes joins on t0."author_id" = t1."id". Filters in here narrow
   * the embedded rows and never remove outer ones.
   */
  #embedded(outer: Source, table: string, selection: Embedded): string {
    const { foreignKey, isOutward } = this.#link(outer.table, table, selection.foreignKey);
    const inner = this.open(table);
    const [holder, target] = isOutward ? [outer, inner] : [inner, outer];
    const joins = foreignKey.columns.map(
      ([column, targetColumn]) =>
        `${holder.alias}.${quote(column)} = ${target.alias}.${quote(targetColumn)}`,
    );
    const rows = this.rows(inner, selection, this.where(inner, selection, joins));
    // An outward key leads to one row at most, as does an inward key that is unique. Such a result
    // is an object or null, others are a list that may be empty.
    const isOne = isOutward || foreignKey.isUnique;
    return `select ${isOne ? 'to_json(r)' : `coalesce(json_agg(r), '[]')`} from (${rows}) r`;
  }

  /** Returns the foreign key between two tables, and whether the first table contains it. */
  #link(from: string, to: string, name?: string) {
    // A table that refers to itself matches the outward case first, so the row it points to is
    // embedded.
    const [link, ...others] = this.#schema.foreignKeys.flatMap((foreignKey) => {
      const { table, target } = foreignKey;
      if (name && foreignKey.name !== name) return [];
      if (table === from && target === to) return [{ foreignKey, isOutward: true }];
      if (table === to && target === from) return [{ foreignKey, isOutward: false }];
      return [];
    });
    if (!link)
      throw new Refusal(
        400,
        'PGRST200',
        `Could not find a relationship between '${from}' and '${to}' in the schema cache`,
      );
    // Naming the foreign key in the request resolves the ambiguity.
    if (others.length)
      throw new Refusal(
        300,
        'PGRST201',
        `Could not embed because more than one relationship was found for '${from}' and '${to}'`,
      );
    return link;
  }

  #order(source: Source, rule: string): string {
    // For example, created_at.desc.nullslast becomes t0."created_at" desc nulls last. The words
    // are looked up because they become SQL text.
    const [name = '', ...words] = rule.split('.');
    const rest = words.map((word) => {
      const known = SORTING.get(word);
      if (!known) throw malformed(`This order cannot be read: ${rule}`);
      return known;
    });
    return [`${source.alias}.${this.name(source, name)}`, ...rest].join(' ');
  }

  #test(column: string, test: string): string {
    // For example, not.eq.a.b splits into the negation, eq and the value a.b. Text that does not
    // match leaves the operator empty and is refused below.
    const [, not = '', operator = '', value = ''] = test.match(/^(not\.)?(\w+)\.(.*)$/s) ?? [];
    const sign = SIGNS.get(operator);
    // Values are passed as parameters except after `is`, where SQL needs a keyword, so only three
    // are accepted. A list is one array parameter, and an empty list matches nothing.
    let sql = '';
    if (sign) sql = `${column} ${sign} ${this.#value(value)}`;
    else if (operator === 'ilike')
      sql = `${column} ilike ${this.#value(value.replaceAll('*', '%'))}`;
    else if (operator === 'in') sql = `${column} = any(${this.#value(readList(value))})`;
    else if (operator === 'is' && ['null', 'true', 'false'].includes(value))
      sql = `${column} is ${value}`;
    else throw malformed(`This filter cannot be read: ${test}`);
    // A null column matches neither eq.5 nor not.eq.5, since the negation of null is null.
    return not ? `not (${sql})` : sql;
  }

  #value(value: unknown): string {
    // `push` returns the new length, which is the number of the parameter: the first value is $1.
    // Entries must therefore never be removed or reordered.
    return `$${this.values.push(value)}`;
  }
}

const SIGNS = new Map([
  ['eq', '='],
  ['neq', '<>'],
  ['gt', '>'],
  ['gte', '>='],
  ['lt', '<'],
  ['lte', '<='],
]);

const SORTING = new Map([
  ['asc', 'asc'],
  ['desc', 'desc'],
  ['nullsfirst', 'nulls first'],
  ['nullslast', 'nulls last'],
]);

/** Reads a list such as (a,"b,c"). */
function readList(text: string): string[] {
  const [, list] = text.match(/^\((.*)\)$/s) ?? [];
  if (list === undefined) throw malformed(`This list cannot be read: ${text}`);
  // Quoted items are tried first, so that their commas do not split them, and lose their
  // backslashes: ("a\"b",c) gives a"b and c.
  return [...list.matchAll(/"((?:[^"\\]|\\.)*)"|[^,]+/gs)].map(
    ([plain, quoted]) => quoted?.replace(/\\(.)/gs, '$1') ?? plain,
  );
}

function wholeNumber(text: string): number {
  // Refuses signs, fractions and blanks, so -1 and 1.5 never reach a limit or offset.
  if (!/^\d+$/.test(text)) throw malformed(`This is not a whole number: ${text}`);
  return Number(text);
}

/**
 * Wraps a name in double quotes and doubles those inside it, which also preserves upper case.
 */
const quote = pg.escapeIdentifier;
