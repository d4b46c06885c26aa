import { createClient } from '@supabase/supabase-js';
import type { Database } from './schema.ts';

export type Settings = Record<string, string | undefined>;

/** With the rights of the person who calls the function. */
export function asCaller(request: Request, settings: Settings) {
  const token = request.headers.get('authorization')?.replace('Bearer ', '');
  return connect(settings, token);
}

/** With all rights: only for what the caller has been found to have a right to. */
export const asServer = (settings: Settings) =>
  connect(settings, settings.SUPABASE_SERVICE_ROLE_KEY);

function connect({ SUPABASE_URL = '', SUPABASE_ANON_KEY = '' }: Settings, token?: string) {
  return createClient<Database>(SUPABASE_URL, SUPABASE_ANON_KEY, {
    accessToken: async () => token ?? null,
  });
}

/** The database proves by a secret that it asks. */
export const isFromDatabase = (request: Request, { SERVER_SECRET }: Settings): boolean =>
  !!SERVER_SECRET && request.headers.get('authorization') === `Bearer ${SERVER_SECRET}`;

export const refuse = (status: number, error: string) => Response.json({ error }, { status });
