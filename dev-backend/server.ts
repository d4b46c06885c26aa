import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { createAuth } from './auth.ts';
import { Database } from './database.ts';
import { createFunctions } from './functions.ts';
import { createGoogle } from './google.ts';
import {
  type Answer,
  type Call,
  isThisMachine,
  json,
  Refusal,
  type Service,
  send,
} from './http.ts';
import { startJobs } from './jobs.ts';
import { createMailbox, type Mailbox } from './mailbox.ts';
import { createRealtime, type RealtimeOptions } from './realtime.ts';
import { createRest } from './rest.ts';
import { sendSqlRequests } from './sqlRequests.ts';
import { createStorage } from './storage.ts';
import { Tokens } from './tokens.ts';
import { createWebApp } from './webApp.ts';

export interface BackendOptions {
  /** Address of a migrated database, with the superuser's login. */
  databaseUrl: string;
  /** Contains the stored files and the signing secret. */
  folder: string;
  /** Any free port if missing. */
  port?: number;
  /** Folder of the exported app, which is served at every path that belongs to no service. */
  webFolder?: string;
  /** New email addresses must be confirmed before the first sign-in. */
  confirmsEmail?: boolean;
  /** Folder of the serverless functions. Our own if missing. */
  functionsFolder?: string;
  /** Settings for the functions, such as the addresses of a test's external services. */
  functionSettings?: Record<string, string>;
  /** Time until a refused join of a topic is answered. As on the hosted service if missing. */
  refusalMs?: number;
  /** Which broadcasts are lost. If missing, as on the hosted service, but without a rate limit. */
  delivery?: RealtimeOptions['delivery'];
  /** Whether scheduled jobs run. True if missing. */
  doesJobs?: boolean;
}

export interface Backend {
  /** The address for browsers, in the form http://localhost:PORT. */
  address: string;
  database: Database;
  tokens: Tokens;
  /** The mails and text messages that were sent. */
  mailbox: Mailbox;
  close(): Promise<void>;
}

/** The page that mailed links open. */
const CONFIRM_PAGE = path.resolve(import.meta.dirname, '../public/confirm');

/** Starts the stand-in for the hosted backend, for this machine only. */
export async function startBackend(options: BackendOptions): Promise<Backend> {
  const database = new Database(options.databaseUrl);
  const tokens = new Tokens(readSecret(options.folder));
  const mailbox = createMailbox();
  const { refusalMs, delivery } = options;
  const realtime = await createRealtime({ database, tokens, refusalMs, delivery });
  const rest = await createRest({ database, tokens });
  const google = createGoogle({ tokens, folder: path.join(options.folder, 'google') });
  const { confirmsEmail } = options;
  const serverSecret = randomBytes(32).toString('hex');

  const services: [string, Service][] = [
    ['auth/v1/', createAuth({ database, tokens, mailbox, google: google.accounts, confirmsEmail })],
    ['rest/v1/', rest.serve],
    [
      'storage/v1/',
      createStorage({ database, tokens, folder: path.join(options.folder, 'files') }),
    ],
    [
      'functions/v1/',
      createFunctions({
        tokens,
        serverSecret,
        folder: options.functionsFolder,
        settings: options.functionSettings,
      }),
    ],
    ['realtime/v1/', realtime.serve],
    ['google/', google.serve],
    ['mailbox', mailbox.serve],
    // Also needed without `webFolder`, when the app itself is served from its sources.
    ['confirm/', createWebApp(CONFIRM_PAGE)],
    ['', createWebApp(options.webFolder)],
  ];

  const server = createServer(async (request, response) => {
    const headers = allowOrigin(request);
    try {
      const answer = headers
        ? await answerTo(request, services)
        : json(403, { message: 'This server answers only requests from this machine.' });
      await send(response, { ...answer, headers: { ...headers, ...answer.headers } });
    } catch (error) {
      // The caller has disconnected during the response.
      response.destroy(error as Error);
    }
    // Read the rest of a refused body, because some callers read the response only afterwards.
    request.resume();
  });
  // With the default of 5 s, a caller that was busy for that long sends its next request over a
  // closed connection.
  server.keepAliveTimeout = 120_000;
  server.on('upgrade', (request, socket, head) => {
    socket.on('error', () => {}); // The connection broke while it was opened.
    if (allowOrigin(request) && request.url?.startsWith('/realtime/v1/websocket'))
      realtime.upgrade(request, socket, head);
    else socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
  });
  await new Promise<void>((resolve, reject) => {
    server.on('error', (error: NodeJS.ErrnoException) => {
      const isTaken = error.code === 'EADDRINUSE';
      reject(
        isTaken ? new Error(`Port ${options.port} is taken; choose another with PORT=…`) : error,
      );
    });
    server.listen(options.port ?? 0, '127.0.0.1', resolve);
  });
  const address = `http://localhost:${(server.address() as AddressInfo).port}`;
  const stopSqlRequests = await sendSqlRequests({ database, address, serverSecret });
  const stopJobs = options.doesJobs === false ? () => {} : await startJobs(database);

  return {
    address,
    database,
    tokens,
    mailbox,
    async close() {
      stopJobs();
      await stopSqlRequests();
      await realtime.close();
      await rest.close();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
      await database.close();
    },
  };
}

async function answerTo(request: IncomingMessage, services: [string, Service][]): Promise<Answer> {
  if (request.method === 'OPTIONS') return { status: 204 };
  try {
    const call = readCall(request);
    for (const [prefix, service] of services) {
      if (!call.path.startsWith(prefix)) continue;
      return await service({ ...call, path: call.path.slice(prefix.length) });
    }
    return json(404, { message: 'Nothing is served here.' });
  } catch (error) {
    if (error instanceof Refusal)
      return json(error.status, { code: error.code, message: error.message });
    // The caller has disconnected while sending the body.
    if (error === request.errored) throw error;
    console.error('[Backend]', request.method, request.url?.split('?')[0], error);
    return json(500, { message: 'The server has failed.' });
  }
}

function readCall(request: IncomingMessage): Call {
  const origin = `http://${request.headers.host}`;
  // Not parsed as a URL, which would resolve "..". Each service checks the path as it was sent.
  const [rawPath = '/', query = ''] = (request.url ?? '/').split(/\?(.*)/s);
  try {
    return {
      method: request.method ?? 'GET',
      path: decodeURIComponent(rawPath).slice(1),
      query: new URLSearchParams(query),
      headers: request.headers,
      origin,
      request,
    };
  } catch {
    throw new Refusal(400, 'bad_path', 'The path is not valid.');
  }
}

/**
 * Returns the headers that allow a local page to read the response, or null for all other callers.
 * Without this check, any web page that the person opens could read the backend.
 */
function allowOrigin({ headers }: IncomingMessage) {
  const { host = '', origin } = headers;
  if (!isThisMachine(host)) return null;
  if (!origin) return {};
  if (!isThisMachine(origin.replace(/^https?:\/\//, ''))) return null;
  return {
    'access-control-allow-origin': origin,
    'access-control-allow-methods': 'GET, HEAD, POST, PUT, PATCH, DELETE',
    'access-control-allow-headers':
      'authorization, apikey, content-type, x-client-info, x-supabase-api-version, accept-profile, content-profile, prefer, x-upsert, cache-control, x-retry-count',
    'access-control-expose-headers':
      'content-range, content-length, date, location, x-supabase-api-version',
    'access-control-max-age': '600',
    vary: 'origin',
  };
}

/** Each data folder has its own secret, so that a token of one machine is useless on another. */
function readSecret(folder: string) {
  const file = path.join(folder, 'secret');
  if (!existsSync(file)) {
    mkdirSync(folder, { recursive: true });
    writeFileSync(file, randomBytes(32), { mode: 0o600 });
  }
  return readFileSync(file);
}
