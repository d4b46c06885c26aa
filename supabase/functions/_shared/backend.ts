import { createClient } from '@supabase/supabase-js';
import type { Database } from './schema.ts';

export type Settings = Record<string, string | undefined>;

/** Client with the rights of the person who calls the function. */
export function asCaller(request: Request, settings: Settings) {
  const token = request.headers.get('authorization')?.replace('Bearer ', '');
  return connect(settings, publicKey(settings), token);
}

/** Client with all rights. Use it only for what the caller was found to be allowed to do. */
export const asServer = (settings: Settings) => connect(settings, secretKey(settings));

/** Creates, changes and deletes accounts. */
export const accountAdmin = (settings: Settings) =>
  createClient(settings.SUPABASE_URL ?? '', secretKey(settings), {
    auth: { persistSession: false, autoRefreshToken: false },
  }).auth.admin;

export const publicKey = (settings: Settings): string =>
  defaultKey(settings.SUPABASE_PUBLISHABLE_KEYS) ?? settings.SUPABASE_ANON_KEY ?? '';

export const secretKey = (settings: Settings): string =>
  defaultKey(settings.SUPABASE_SECRET_KEYS) ?? settings.SUPABASE_SERVICE_ROLE_KEY ?? '';

/**
 * Newer projects have several keys, as JSON by name. Only older projects have the two legacy keys.
 */
function defaultKey(keysByName = '{}'): string | undefined {
  const keys: Record<string, string> = JSON.parse(keysByName);
  return keys.default ?? Object.values(keys)[0];
}

function connect({ SUPABASE_URL = '' }: Settings, key: string, token?: string) {
  return createClient<Database>(SUPABASE_URL, key, {
    accessToken: async () => token ?? null,
    global: { fetch: patientFetch },
  });
}

/**
 * Retries after the status 423. The database then has done nothing, because the caller's account
 * has ten other requests in progress.
 */
export const patientFetch: typeof fetch = async (input, init) => {
  for (let tries = 1; ; tries++) {
    const response = await fetch(input, init);
    if (response.status !== 423 || tries === 40) return response;
    await new Promise((resolve) => setTimeout(resolve, 250));
  }
};

/** The database identifies itself with a secret. */
export const isFromDatabase = (request: Request, { SERVER_SECRET }: Settings): boolean =>
  !!SERVER_SECRET && request.headers.get('authorization') === `Bearer ${SERVER_SECRET}`;

export const refuse = (status: number, error: string) => Response.json({ error }, { status });

interface Failed {
  error: { message: string; code: string };
  /** 0 when there was no response. */
  status: number;
}

const isInTrouble = ({ status }: Failed) => status === 0 || status >= 500;

/**
 * Returns an error of the database to the app, which knows from the code whether to show its
 * message.
 */
export const passOn = (failed: Failed) =>
  Response.json(
    { error: failed.error.message, code: failed.error.code },
    { status: isInTrouble(failed) ? 502 : failed.status },
  );

/**
 * Returns the id of the person who calls the function, or the response for a caller without one.
 */
export async function findCaller(request: Request, settings: Settings): Promise<string | Response> {
  const me = await asCaller(request, settings).rpc('my_id');
  if (me.data) return me.data;
  return me.error && isInTrouble(me) ? passOn(me) : refuse(401, 'Not signed in');
}
