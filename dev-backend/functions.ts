import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import { pathToFileURL } from 'node:url';
import { parseEnv } from 'node:util';
import { GOOGLE_CLIENT } from './google.ts';
import { type Answer, type Call, json, readBytes, type Service } from './http.ts';
import { PUBLIC_KEY, type Tokens } from './tokens.ts';

type Settings = NodeJS.Dict<string>;
type Handle = (request: Request, settings: Settings) => Promise<Response>;

const FUNCTIONS = path.resolve(import.meta.dirname, '../supabase/functions');

interface FunctionOptions {
  tokens: Tokens;
  /** Proves to a function that the database is calling it. */
  serverSecret: string;
  folder?: string;
  /** These override the settings in the folder's `.env`. */
  settings?: Settings;
}

/** Runs the same handlers as the hosted service. The name of a function is that of its folder. */
export function createFunctions(options: FunctionOptions): Service {
  const { tokens, serverSecret, folder = FUNCTIONS } = options;
  return async (call) => {
    const name = call.path.split('/')[0] ?? '';
    const file = path.join(folder, name, 'handler.ts');
    if (!/^[\w-]+$/.test(name) || !existsSync(file))
      return json(404, { code: 'NOT_FOUND', message: 'Requested function was not found' });
    const settings = settingsFor(call);
    const { handle }: { handle: Handle } = await import(pathToFileURL(file).href);
    return toAnswer(await handle(await toRequest(call), settings));
  };

  function settingsFor(call: Call): Settings {
    const own = path.join(folder, '.env');
    // Don't use the port in the "Host" header, because the functions send the secret key there.
    const address = `http://localhost:${call.request.socket.localPort}`;
    return {
      ...GOOGLE_CLIENT,
      GOOGLE_TOKEN_URL: `${address}/google/token`,
      ...(existsSync(own) ? parseEnv(readFileSync(own, 'utf8')) : {}),
      ...options.settings,
      SUPABASE_URL: address,
      // As in a hosted project that has switched off its legacy keys.
      SUPABASE_PUBLISHABLE_KEYS: JSON.stringify({ default: PUBLIC_KEY }),
      SUPABASE_SECRET_KEYS: JSON.stringify({ default: tokens.secretKey }),
      SERVER_SECRET: serverSecret,
    };
  }
}

/** As on the hosted service, the path begins with the name of the function. */
async function toRequest(call: Call): Promise<Request> {
  const { method, origin, headers, request } = call;
  return new Request(`${origin}${request.url?.replace('/functions/v1', '')}`, {
    method,
    headers: Object.entries(headers).map(([name, value]) => [name, String(value)]),
    body: method === 'GET' || method === 'HEAD' ? null : await readBytes(call),
  });
}

const toAnswer = ({ status, headers, body }: Response): Answer => ({
  status,
  headers: Object.fromEntries(headers),
  body: body ? Readable.fromWeb(body as ReadableStream) : undefined,
});
