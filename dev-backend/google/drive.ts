import { randomUUID } from 'node:crypto';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import {
  type Answer,
  type Call,
  json,
  Refusal,
  readBytes,
  readJson,
  type Service,
} from '../http.ts';
import type { DriveFile, GoogleAccounts } from './accounts.ts';

const ADDRESS = /^(upload\/)?drive\/v3\/files(?:\/([\w-]+))?$/;
const BY_NAME = /^name = '([^']+)' and trashed = false$/;
/** Google's limit for a single request. Larger files need a resumable upload. */
const SIMPLE_UPLOAD_BYTES = 5 * 2 ** 20;
const UPLOAD_BYTES = 2 ** 30;

/** The folder in a person's Drive that only this app can see, as far as the app uses it. */
export function createDrive(accounts: GoogleAccounts): Service {
  const actions: Record<string, (call: Call, email: string, id: string) => Promise<Answer>> = {
    'GET files': list,
    'POST files': create,
    'GET file': download,
    'DELETE file': remove,
    'PATCH upload/file': beginUpload,
    'PUT upload/file': async (call, email, id) => {
      if (!call.query.get('upload_id')) throw notFound();
      return write(email, id, await readBytes(call, UPLOAD_BYTES));
    },
  };

  return async (call) => {
    const [address, upload = '', id = ''] = ADDRESS.exec(call.path) ?? [];
    const action = address && actions[`${call.method} ${upload}${id ? 'file' : 'files'}`];
    const token = call.headers.authorization?.replace('Bearer ', '') ?? '';
    try {
      if (!action) throw notFound();
      const email = accounts.ownerOf('access', token);
      if (!email) throw new Refusal(401, 'authError', 'Invalid Credentials');
      return await action(call, email, id);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      const { status, code: reason, message } = error;
      return json(status, { error: { code: status, message, errors: [{ reason }] } });
    }
  };

  async function list({ query }: Call, email: string) {
    if (query.get('spaces') !== 'appDataFolder') throw outsideOfFolder();
    const name = BY_NAME.exec(query.get('q') ?? '')?.[1];
    if (!name) throw new Refusal(400, 'invalid', 'Invalid Value');
    const found = accounts.read(email).files.filter((file) => file.name === name);
    return json(200, { files: found.slice(0, Number(query.get('pageSize') ?? 100)).map(shown) });
  }

  /** Always creates a new file, because several files can have the same name. */
  async function create(call: Call, email: string) {
    const { name, parents } = Object(await readJson(call));
    if (String(parents) !== 'appDataFolder') throw outsideOfFolder();
    const file = { id: randomUUID(), name, size: 0, modifiedTime: new Date().toISOString() };
    accounts.change(email, ({ files }) => files.push(file));
    writeFileSync(accounts.placeOf(email, file.id), '');
    return json(200, shown(file));
  }

  async function download({ query }: Call, email: string, id: string) {
    const file = find(accounts.read(email).files, id);
    if (query.get('alt') !== 'media') return json(200, shown(file));
    const headers = { 'content-type': 'application/octet-stream' };
    return { status: 200, headers, body: readFileSync(accounts.placeOf(email, id)) };
  }

  async function remove(_call: Call, email: string, id: string) {
    accounts.change(email, ({ files }) => files.splice(files.indexOf(find(files, id)), 1));
    rmSync(accounts.placeOf(email, id));
    return { status: 204 };
  }

  async function beginUpload(call: Call, email: string, id: string) {
    const type = call.query.get('uploadType');
    if (type === 'media') return write(email, id, await readBytes(call, SIMPLE_UPLOAD_BYTES));
    if (type !== 'resumable') throw new Refusal(400, 'invalid', 'Invalid upload type');
    find(accounts.read(email).files, id);
    const location = `${call.origin}${call.request.url}&upload_id=${randomUUID()}`;
    return { status: 200, headers: { location } };
  }

  /** Replaces the content only after all of it has arrived and fits into the quota. */
  function write(email: string, id: string, content: Buffer): Answer {
    accounts.change(email, ({ files, quota }) => {
      const file = find(files, id);
      const used = files.reduce((sum, { size }) => sum + size, 0);
      if (used - file.size + content.length > quota)
        throw new Refusal(403, 'storageQuotaExceeded', 'The storage quota has been exceeded.');
      writeFileSync(accounts.placeOf(email, id), content);
      Object.assign(file, { size: content.length, modifiedTime: new Date().toISOString() });
    });
    return json(200, { id });
  }
}

function find(files: DriveFile[], id: string): DriveFile {
  const file = files.find((one) => one.id === id);
  if (!file) throw notFound();
  return file;
}

const shown = (file: DriveFile) => ({ ...file, size: String(file.size) });

const notFound = () => new Refusal(404, 'notFound', 'File not found');
const outsideOfFolder = () =>
  new Refusal(403, 'insufficientScopes', 'The granted scopes do not give access to this space.');
