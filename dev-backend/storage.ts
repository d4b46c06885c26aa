/*
 * Answers storage requests. The method and address choose an action, SQL run with the caller's
 * claims decides whether it is allowed, and the contents lie in a StorageFolder under the version
 * that the row names. An upload first gets a permit, directly or by way of a signed token, and
 * then goes through the same storing step, which writes the row with service rights. Downloads
 * also share one path, using the caller's claims or, for public buckets and signed addresses,
 * those of the service. Refusals and known database errors become JSON answers in one place.
 */
import { randomUUID } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import type { Claims, Database } from './database.ts';
import { fileAnswer } from './fileAnswer.ts';
import { type Answer, type Call, json, Refusal, readJson, type Service } from './http.ts';
import { StorageFolder } from './storageFolder.ts';
import type { Tokens } from './tokens.ts';
import { uploadedFile } from './uploadedFile.ts';

interface StorageNeeds {
  database: Database;
  tokens: Tokens;
  folder: string;
}

/** What an address refers to. Without a name, this is the whole bucket. */
interface Target {
  bucket: string;
  name: string;
}

/** Permission to store a file. */
interface Permit extends Target {
  isOverwrite: boolean;
  /**
   * Null if the caller's claims have no `sub`.
   */
  owner: string | null;
}

/**
 * `object/sign/photos/a/b.png` gives the kind `sign`, the bucket `photos` and the name `a/b.png`.
 * In `object/photos/a.png` the kind is absent and becomes `object`.
 */
const ADDRESS = /^object\/(?:(upload\/sign|sign|list|public)\/)?([^/]+)(?:\/(.+))?$/s;
/** A name between slashes. The hosted service accepts no others, and clients don't encode these. */
const NAME = /^(?!\.\.?$)[\w!\-.*'() &$@=;:+,]+$/;
/**
 * For steps where the permission was settled before, by a permit, a signed token or a public
 * bucket, and for reading bucket settings.
 */
const SERVICE: Claims = { role: 'service_role' };
const PERMIT_SECONDS = 2 * 3600;

/**
 * If the bucket already has the name, this fails with 23505, which becomes a 409.
 */
const STORE = `insert into storage.objects (bucket_id, name, owner_id, version, metadata)
  values ($1, $2, $3, $4, $5)`;
/**
 * Takes the same five values as STORE, so the two can be swapped. An existing row keeps its id.
 */
const OVERWRITE = `${STORE} on conflict (bucket_id, name) do update set updated_at = now(),
  owner_id = excluded.owner_id, version = excluded.version, metadata = excluded.metadata`;

/**
 * Serves files in buckets. Row rules decide, with the caller's rights, who may do what. The
 * contents are in a folder.
 */
export function createStorage({ database, tokens, folder }: StorageNeeds): Service {
  // This empties the folder of incoming files, so a second service on the same folder would delete
  // uploads that are under way.
  const files = new StorageFolder(folder);

  const actions: Record<string, (call: Call, target: Target) => Promise<Answer>> = {
    'POST object': async (call, target) => store(call, await permitFor(call, target)),
    'POST upload/sign': signUpload,
    'PUT upload/sign': uploadSigned,
    'GET object': (call, target) => download(call, target, tokens.caller(call.headers)),
    'GET public': downloadPublic,
    'POST sign': signDownloads,
    'GET sign': downloadSigned,
    'POST list': list,
    'DELETE object': remove,
  };

  return async (call) => {
    const [, kind = 'object', bucket = '', name = ''] = call.path.match(ADDRESS) ?? [];
    // HEAD takes the action of GET and so passes the same checks.
    const action = actions[`${call.method === 'HEAD' ? 'GET' : call.method} ${kind}`];
    try {
      if (!action || !bucket) throw new Refusal(404, 'not_found', 'There is no such address');
      // Without `await`, a rejected promise would bypass the catch below.
      return await action(call, { bucket, name });
    } catch (error) {
      const { status, code, message } = asRefusal(error);
      // The HTTP status is 400 for every refusal. The specific one, such as 404, is a string in
      // the body.
      return json(400, { statusCode: String(status), error: code, message });
    }
  };

  /** Tries to store the row as the caller and undoes it, so that no file is uploaded in vain. */
  async function permitFor(call: Call, { bucket, name }: Target): Promise<Permit> {
    const claims = tokens.caller(call.headers);
    const isOverwrite = call.headers['x-upsert'] === 'true';
    const owner = claims.sub ?? null;
    // Names such as `a//b`, `../a` or an empty one fail, because each part between slashes must
    // match by itself.
    if (!name.split('/').every((part) => NAME.test(part)))
      throw new Refusal(400, 'InvalidKey', `Invalid key: ${name}`);
    // This runs the same statement as the real upload, so a taken name without `x-upsert` is
    // refused here too. There is no content yet, hence no version or metadata.
    await database.asCaller(claims, async (query) => {
      await query(isOverwrite ? OVERWRITE : STORE, [bucket, name, owner, null, null]);
      await query('rollback');
    });
    return { bucket, name, isOverwrite, owner };
  }

  async function signUpload(call: Call, target: Target) {
    // The token carries the whole permit, so the later upload needs no caller, and its own
    // `x-upsert` header has no effect.
    const token = sign({ permit: await permitFor(call, target) }, PERMIT_SECONDS);
    return json(200, { url: `/object/upload/sign/${keyOf(target)}?token=${token}` });
  }

  async function uploadSigned(call: Call, target: Target) {
    const { permit } = checkToken(call) as { permit?: Permit };
    // A download token also passes the check but has no permit. The comparison ties the token to
    // one bucket and name.
    if (!permit || keyOf(permit) !== keyOf(target)) throw wrongToken();
    return store(call, permit);
  }

  // The content is received before the transaction begins, so a slow upload doesn't hold the lock.
  // The row and the kept file then follow together.
  async function store(call: Call, { bucket, name, isOverwrite, owner }: Permit) {
    const { sizeLimit, types } = await findBucket(bucket);
    const { type, cacheControl, content } = await uploadedFile(call);
    // Null allows every type, while an empty list allows none.
    if (types && !types.some((allowed) => isOfType(type, allowed)))
      throw new Refusal(415, 'invalid_mime_type', `mime type ${type} is not supported`);

    // A new version for each upload leaves the old content readable until the row changes.
    const version = randomUUID();
    try {
      const size = await files.receive(version, content, sizeLimit ?? Number.POSITIVE_INFINITY);
      const metadata = { size, mimetype: type, cacheControl };
      const { id, earlier } = await database.asCaller(SERVICE, async (query) => {
        // Uploads with the same name take turns, so that each knows which content it replaces.
        await query('select pg_advisory_xact_lock(hashtext($1))', [name]);
        // This must come before the upsert, which overwrites the old version in the row.
        const [replaced] = await query<{ version: string }>(
          'select version from storage.objects where bucket_id = $1 and name = $2',
          [bucket, name],
        );
        const [stored] = await query<{ id: string }>(
          `${isOverwrite ? OVERWRITE : STORE} returning id`,
          [bucket, name, owner, version, metadata],
        );
        // Last, because after an interrupted commit the row may refer to this content.
        await files.keep(version);
        return { id: stored?.id, earlier: replaced?.version };
      });
      // Only after the transaction, because if that fails, the row still refers to the earlier
      // content.
      if (earlier) await files.remove(earlier);
      return json(200, { Id: id, Key: keyOf({ bucket, name }) });
    } finally {
      // After `keep` the file has moved away and this does nothing. After a failure it deletes
      // what was received.
      await files.discard(version);
    }
  }

  async function download(call: Call, { bucket, name }: Target, claims: Claims) {
    type Metadata = Record<string, string>;
    // `missing` is the version that the previous try could not open. If the row says A but an
    // upload has replaced A with B, opening A fails, and the second lookup finds B.
    async function open(missing?: string): Promise<{ metadata: Metadata; file: FileHandle }> {
      const [object] = await database.queryAsCaller(claims, {
        text: 'select version, metadata from storage.objects where bucket_id = $1 and name = $2',
        values: [bucket, name],
      });
      // A row hidden from the caller looks the same as one that doesn't exist.
      if (!object) throw notFound();
      const { version, metadata } = object as { version: string; metadata: Metadata };
      const file = await files.open(version).catch((error) => {
        // The row still names the version that failed before, so no replacement explains the
        // error.
        if (version === missing) throw error;
      });
      // The file was replaced between the two steps, so look up the new version.
      return file ? { metadata, file } : open(version);
    }
    const { metadata, file } = await open();
    return fileAnswer(call, file, {
      'content-type': metadata.mimetype,
      'cache-control': metadata.cacheControl ?? 'no-cache',
      // These files have the same origin as the app, so a page among them must not run scripts.
      'content-security-policy': "script-src 'none'",
      'x-content-type-options': 'nosniff',
    });
  }

  async function downloadPublic(call: Call, target: Target) {
    if (!(await findBucket(target.bucket)).isPublic) throw notFound();
    return download(call, target, SERVICE);
  }

  async function signDownloads(call: Call, { bucket, name }: Target) {
    const { expiresIn, paths } = await readFields(call);
    if (!Number.isInteger(expiresIn))
      throw new Refusal(400, 'InvalidRequest', 'expiresIn must be a whole number of seconds');
    // The left join returns a row for each asked path, in the order asked. If only `b` of `a` and
    // `b` is visible, `a` comes first with a null id and gets an error instead of an address.
    const found = await database.queryAsCaller(tokens.caller(call.headers), {
      text: `select path, id from unnest($2::text[]) with ordinality as asked (path, place)
        left join storage.objects on bucket_id = $1 and name = path order by place`,
      values: [bucket, name ? [name] : paths],
    });
    const addresses = found.map(({ path, id }) => {
      if (!id) return { path, signedURL: null, error: notFound().message };
      const download = keyOf({ bucket, name: String(path) });
      const token = sign({ download }, Number(expiresIn));
      return { path, signedURL: `/object/sign/${download}?token=${token}`, error: null };
    });
    // A name in the address asks for one file and gets a single entry or a 404. Otherwise the
    // answer is a list, in which single entries may have errors.
    if (!name) return json(200, addresses);
    if (addresses[0]?.error) throw notFound();
    return json(200, addresses[0]);
  }

  async function downloadSigned(call: Call, target: Target) {
    // An upload token has no `download` and is refused here as well.
    if (checkToken(call).download !== keyOf(target)) throw wrongToken();
    return download(call, target, SERVICE);
  }

  /** Lists the files of a folder. Folders in it are entries without an id. */
  async function list(call: Call, { bucket }: Target) {
    const { prefix, search, limit, offset, sortBy } = await readFields(call);
    const { column, order } = Object(sortBy);
    // A column can't be passed as a query value, so only these three names may enter the SQL text.
    const sorting = ['name', 'created_at', 'updated_at'].includes(column) ? column : 'name';
    const folder = String(prefix ?? '').replace(/^\/+|\/+$/g, '');
    // For the folder `a`, the files `a/x.png`, `a/b/y.png` and `a/b/z.png` give two entries:
    // `x.png` and one folder `b`. At the top the prefix stays empty, without a slash, and so
    // matches every name. Sorting by name as well settles ties, such as folders, whose dates are
    // null.
    const entries = await database.queryAsCaller(tokens.caller(call.headers), {
      text: `with inside as (
          select substr(name, length($2) + 1) as name, id, created_at, updated_at, metadata
          from storage.objects where bucket_id = $1 and starts_with(name, $2)
        ), entries as (
          select * from inside where name not like '%/%'
          union all
          select distinct split_part(name, '/', 1), null::uuid, null::timestamptz,
            null::timestamptz, null::jsonb
          from inside where name like '%/%'
        )
        select to_json(entries) as entry from entries
        where starts_with(lower(name), lower($3))
        order by ${sorting} ${order === 'desc' ? 'desc' : 'asc'}, name
        limit $4 offset $5`,
      values: [bucket, folder && `${folder}/`, search ?? '', limit ?? 100, offset ?? 0],
    });
    return json(
      200,
      entries.map(({ entry }) => entry),
    );
  }

  async function remove(call: Call, { bucket }: Target) {
    const { prefixes } = await readFields(call);
    // Returns only the rows that the caller was allowed to delete, so the contents of others stay.
    const removed = await database.queryAsCaller(tokens.caller(call.headers), {
      text: `delete from storage.objects where bucket_id = $1 and name = any($2::text[])
        returning version, to_json(objects) as object`,
      values: [bucket, prefixes],
    });
    for (const { version } of removed) await files.remove(String(version));
    return json(
      200,
      removed.map(({ object }) => object),
    );
  }

  async function findBucket(id: string) {
    // The quotes keep the capitals of the aliases, which Postgres would otherwise turn into lower
    // case.
    const [bucket] = await database.queryAsCaller(SERVICE, {
      text: `select public as "isPublic", file_size_limit::float8 as "sizeLimit",
        allowed_mime_types as types from storage.buckets where id = $1`,
      values: [id],
    });
    if (!bucket) throw new Refusal(404, 'Bucket not found', 'Bucket not found');
    return bucket as { isPublic: boolean; sizeLimit: number | null; types: string[] | null };
  }

  /** If such a token is used as an access token, it has only the rights of the public key. */
  function sign(permission: object, seconds: number) {
    // In seconds, as `tokens.check` multiplies it by 1000 before comparing.
    const exp = Math.floor(Date.now() / 1000) + seconds;
    return tokens.sign({ role: 'anon', exp, ...permission });
  }

  function checkToken(call: Call) {
    return tokens.check(call.query.get('token') ?? '');
  }
}

/**
 * A bucket taken from an address contains no slash, so two different targets can't share a key.
 */
const keyOf = ({ bucket, name }: Target) => `${bucket}/${name}`;

/**
 * `Object` turns a null body into an empty object, so callers can take fields from it.
 */
const readFields = async (call: Call): Promise<Record<string, unknown>> =>
  Object(await readJson(call));

const isOfType = (type: string, allowed: string) =>
  allowed.endsWith('/*')
    ? type.startsWith(allowed.slice(0, -1))
    : type.split(';')[0]?.trim() === allowed;

const notFound = () => new Refusal(404, 'not_found', 'Object not found');
const wrongToken = () => new Refusal(400, 'InvalidSignature', 'The token is not for this address');

function asRefusal(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  const { code = '', message } = error as { code?: string; message: string };
  // Postgres reports this code when rights or a row rule forbid a statement.
  if (code === '42501') return new Refusal(403, 'Unauthorized', message);
  if (code === '23505') return new Refusal(409, 'Duplicate', 'The resource already exists');
  // A foreign key found no match, which here means the bucket of a new row.
  if (code === '23503') return new Refusal(404, 'Bucket not found', 'Bucket not found');
  // Postgres could not read a value as the type that it should have.
  if (code.startsWith('22')) return new Refusal(400, 'InvalidRequest', message);
  // Anything else is no refusal, so it leaves the service as an error.
  throw error;
}
