import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { afterAll, expect } from 'vitest';
import { type Backend, type BackendOptions, startBackend } from '../dev-backend/server.ts';
import { PUBLIC_KEY } from '../dev-backend/tokens.ts';
import { patientFetch } from '../supabase/functions/_shared/backend.ts';
import { askService } from './askService.ts';
import { findWholeTableWrites } from './wholeTableWrites.ts';

/** The official client, signed in: `await asha.from('profiles').select()`. */
export type Caller = SupabaseClient & { readonly id: string; readonly sessionId: string };

export interface OwnBackend extends Backend {
  /** Where the backend keeps its files. */
  folder: string;
  /** Creates an account. The name only tells people apart, and gets a random suffix. */
  signedIn(name: string): Promise<Caller>;
  /** Signs in to the same account once more. */
  signedInAgain(person: { id: string }): Promise<Caller>;
  signedOut: SupabaseClient;
}

/**
 * Starts a backend with its own migrated database, for one test file. It stops after the tests of
 * the file. Call it at the top:
 * `const backend = await ownBackend();`
 */
export async function ownBackend(options: Partial<BackendOptions> = {}): Promise<OwnBackend> {
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-backend-'));
  const databaseUrl = await askService('database');
  // Refusals are not delayed here, because these tests check them often. The shared backend delays
  // them like the hosted service, because the app uses it.
  const backend = await startBackend({
    databaseUrl,
    folder,
    refusalMs: 0,
    delivery: { connectMs: 0 },
    // Jobs could change what a test has just set up, so tests run them when they need them.
    doesJobs: false,
    ...options,
  });
  const clients: SupabaseClient[] = [];

  const connect = (token?: string) => {
    const client = createClient(backend.address, PUBLIC_KEY, {
      accessToken: async () => token ?? null,
      global: { fetch: patientFetch },
    });
    clients.push(client);
    return client;
  };

  afterAll(async () => {
    await Promise.all(clients.map((client) => client.realtime.disconnect()));
    const wholeTableWrites = await findWholeTableWrites(backend.database.url);
    await backend.close();
    rmSync(folder, { recursive: true, force: true });
    expect(wholeTableWrites, 'procedures change whole tables: say "where true"').toEqual([]);
  });

  const asPerson = (person: { id: string; sessionId: string } | undefined): Caller => {
    if (!person) throw new Error('The account was not made.');
    const token = backend.tokens.sign({
      sub: person.id,
      role: 'authenticated',
      aud: 'authenticated',
      session_id: person.sessionId,
      exp: Math.floor(Date.now() / 1000) + 3600,
    });
    return Object.assign(connect(token), person);
  };

  return {
    ...backend,
    folder,
    signedOut: connect(),
    async signedIn(name) {
      const username = `${name}_${randomUUID().slice(0, 8)}`;
      const [person] = await backend.database.asOwner((query) =>
        query<{ id: string; sessionId: string }>(
          `with person as (
             insert into auth.users (email, email_confirmed_at, raw_user_meta_data)
             values ($1, now(), $2) returning id)
           insert into auth.sessions (user_id) select id from person
           returning user_id as id, id as "sessionId"`,
          [`${username}@test.invalid`, { username, display_name: name }],
        ),
      );
      return asPerson(person);
    },
    async signedInAgain({ id }) {
      const [session] = await backend.database.asOwner((query) =>
        query<{ sessionId: string }>(
          'insert into auth.sessions (user_id) values ($1) returning id as "sessionId"',
          [id],
        ),
      );
      return asPerson(session && { id, ...session });
    },
  };
}
