/*
 * Turns an HTTP call into one SQL statement, runs it with the caller's claims and turns the result
 * row, or the error, into a response. `translate` picks the builder in `restQuery`, `run` executes
 * its statement, and `answer` maps body, row count and status to HTTP. Errors from these steps end
 * in `refusal`, which needs the role to choose between 401 and 403. The watched schema is shared
 * by all calls until `close`.
 */
import pg from 'pg';
import type { Claims, Database, Query, Statement } from './database.ts';
import { type Answer, type Call, json, Refusal, readJson, type Service } from './http.ts';
import { callProcedure, deleteRows, insertRows, selectRows, updateRows } from './restQuery.ts';
import { type Schema, watchSchema } from './restSchema.ts';
import { malformed } from './restSelection.ts';
import type { Tokens } from './tokens.ts';

/** Serves the tables and procedures of the schema "public", with the caller's rights. */
export async function createRest({ database, tokens }: { database: Database; tokens: Tokens }) {
  const schema = await watchSchema(database);

  const serve: Service = async (call) => {
    // Declared outside the try block because the catch block reads it. It stays anon if reading
    // the token fails.
    let role = 'anon';
    try {
      const claims = tokens.caller(call.headers);
      role = claims.role;
      const hasBody = call.method === 'POST' || call.method === 'PATCH';
      const body = hasBody ? await readJson(call) : null;
      const statement = await schema.ask((known) => ({
        ...translate(known, call, body),
        first: inTimeZone(call, known.preRequest),
      }));
      return answer(call, await run(database, claims, statement, wantsObject(call)));
    } catch (error) {
      return refusal(error, role);
    }
  };
  return { serve, close: schema.stop };
}

function translate(schema: Schema, call: Call, body: unknown): Statement {
  const { method, path, query } = call;
  if (method === 'POST' && path.startsWith('rpc/')) {
    // `callProcedure` does not get the query, so filters or paging would otherwise be ignored
    // without notice.
    if (query.size) throw malformed('The answer of a procedure is given whole.');
    return callProcedure(schema, path.slice('rpc/'.length), body);
  }
  switch (method) {
    case 'GET':
    case 'HEAD':
      return selectRows(schema, path, query, prefers(call, 'count=exact'));
    case 'POST':
      return insertRows(schema, path, query, body, onDuplicate(call));
    case 'PATCH':
      return updateRows(schema, path, query, body);
    case 'DELETE':
      return deleteRows(schema, path, query);
    default:
      throw new Refusal(405, 'PGRST117', `Unsupported HTTP method: ${method}`);
  }
}

/** Callers can choose the time zone of their request, which decides what "today" means there. */
function inTimeZone({ headers }: Call, first: Statement | null): Statement | null {
  // With `Prefer: timezone=Asia/Tokyo`, the setting is appended to the select list of the
  // preceding statement and lasts until the transaction ends. That statement must have no
  // parameters of its own, because the zone takes $1 and replaces its values. Without such a
  // statement the zone is ignored.
  const [, zone] = String(headers.prefer).match(/\btimezone=([^\s,]+)/) ?? [];
  return first && zone
    ? { text: `${first.text}, set_config('timezone', $1, true)`, values: [zone] }
    : first;
}

/**
 * With refuse, a duplicate raises the unique violation 23505, which `statusOf` answers with 409.
 */
function onDuplicate(call: Call) {
  if (prefers(call, 'resolution=merge-duplicates')) return 'replace';
  return prefers(call, 'resolution=ignore-duplicates') ? 'keep' : 'refuse';
}

const prefers = ({ headers }: Call, preference: string) =>
  String(headers.prefer).includes(preference);

/** The result row of a statement that `restQuery` has built. */
interface Result {
  body: string | null;
  /** Number of rows in the body. Null if the body is not a list. */
  rows: number | null;
  total?: number;
  status?: number | null;
}

const NOTHING: Result = { body: null, rows: null };

const wantsObject = ({ headers }: Call) =>
  String(headers.accept).startsWith('application/vnd.pgrst.object+json');

async function run(
  database: Database,
  claims: Claims,
  statement: Statement,
  isOneWanted: boolean,
): Promise<Result> {
  if (!isOneWanted) {
    const [result] = await database.queryAsCaller(claims, statement);
    return { ...NOTHING, ...result };
  }
  const ask = async (query: Query) => {
    const { first, text, values } = statement;
    const [, [result = NOTHING]] = await Promise.all([
      first && query(first.text, first.values),
      query<Result>(text, values),
    ]);
    const { body, rows } = result;
    // The single value of a procedure and a change without requested fields have no list to
    // unpack.
    if (body === null || rows === null) return result;
    // Thrown inside the transaction, so that a change of several rows is undone.
    if (rows !== 1)
      throw new Refusal(406, 'PGRST116', `One row was asked for, but there are ${rows}.`);
    // Cutting the brackets of a list of one leaves the object: [{"id":7}] becomes {"id":7}.
    return { ...result, body: body.slice(1, -1) };
  };
  return database.asCaller(claims, ask, statement.isReadOnly);
}

function answer(call: Call, { body, rows, total, status }: Result): Answer {
  const isInsert = call.method === 'POST' && !call.path.startsWith('rpc/');
  // SQL null means that there is no content. A procedure that returns the JSON value null has the
  // text null as its body and gets a 200 below.
  if (body === null) return { status: status ?? (isInsert ? 201 : 204) };
  // A missing offset counts as 0. With offset=20 and 5 rows the range is 20-24. Without rows, or
  // for a single value, it is *.
  const first = Number(call.query.get('offset'));
  const range = rows ? `${first}-${first + rows - 1}` : '*';
  return {
    status: status ?? (isInsert ? 201 : 200),
    headers: {
      'content-type': 'application/json; charset=utf-8',
      'content-range': `${range}/${total ?? '*'}`,
    },
    body,
  };
}

function refusal(error: unknown, role: string): Answer {
  if (error instanceof Refusal) {
    const code = error.code === 'expired_jwt' ? 'PGRST303' : error.code;
    return json(error.status, { code, message: error.message, details: null, hint: null });
  }
  // Other errors are unexpected here and are left to the caller of `serve`.
  if (!(error instanceof pg.DatabaseError)) throw error;
  const { code = '', message, detail = null, hint = null } = error;
  return json(statusOf(code, role), { code, message, details: detail, hint });
}

function statusOf(code: string, role: string): number {
  // Errors that SQL raises can contain their own status, such as PT429.
  if (/^PT[45]\d\d$/.test(code)) return Number(code.slice(2));
  // The privilege is missing. Signing in may help an anonymous caller, but not one who already has
  // another role.
  if (code === '42501') return role === 'anon' ? 401 : 403;
  if (code === '23503' || code === '23505') return 409;
  if (code === '42P01' || code === '42883') return 404;
  if (code === '25006') return 405;
  // Has to come before the last line, whose pattern P0 would turn this ordinary exception into a
  // 500.
  if (code === 'P0001') return 400;
  return /^(40|53|54|55|57|58|P0|XX)/.test(code) ? 500 : 400;
}
