/*
 * Measures what the REST service adds to one procedure call. It starts a backend on a temporary
 * folder, inserts a person with a session and signs a token for those claims. Both loops then send
 * the same headers and body, one call after the other, so that their times can be compared.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { askService } from '../test/askService.ts';
import { type BenchRow, compare } from '../test/bench.ts';
import type { Claims } from './database.ts';
import { startBackend } from './server.ts';
import { PUBLIC_KEY } from './tokens.ts';

const CALLS = 300;
/**
 * Has to be free in the database, because the REST loop accepts only the answer true.
 */
const NAME = 'nobody_has_this';

/**
 * Calls a small procedure. The floor is an empty request, plus the bare query with what the
 * database does for every caller: changing the role, and taking one of the account's ten places for
 * requests.
 */
export async function bench(): Promise<BenchRow[]> {
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-bench-'));
  const backend = await startBackend({ databaseUrl: await askService('database'), folder });
  const empty = createServer((_, response) => response.end()).listen(0, '127.0.0.1');
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await once(empty, 'listening');
  const emptyAddress = `http://localhost:${(empty.address() as AddressInfo).port}`;
  const [ids] = await backend.database.asOwner((query) =>
    query<Pick<Claims, 'sub' | 'session_id'>>(
      `with person as (insert into auth.users (email) values ('asha@halu.test') returning id)
       insert into auth.sessions (user_id) select id from person
       returning user_id as sub, id as session_id`,
    ),
  );
  const claims: Claims = { role: 'authenticated', ...ids };
  const headers = {
    apikey: PUBLIC_KEY,
    authorization: `Bearer ${backend.tokens.sign(claims)}`,
    'content-type': 'application/json',
  };
  const body = JSON.stringify({ p_username: NAME });
  // Reads the whole response, so that its transfer counts and the connection can be used again.
  const send = async (address: string) =>
    (await fetch(address, { method: 'POST', headers, body })).text();

  try {
    const row = await compare(
      `${CALLS} calls of a small procedure`,
      1.5,
      async () => {
        for (let call = 0; call < CALLS; call++) {
          await send(emptyAddress);
          await backend.database.queryAsCaller(claims, {
            first: { text: 'select public.take_place()' },
            text: 'select public.username_available($1)',
            values: [NAME],
          });
        }
      },
      async () => {
        for (let call = 0; call < CALLS; call++) {
          const answer = await send(`${backend.address}/rest/v1/rpc/username_available`);
          // Without this check, quick error responses would be timed as if they were successful
          // calls.
          if (answer !== 'true') throw new Error(answer);
        }
      },
    );
    return [row];
  } finally {
    empty.close();
    // Also ends connections that are still in use, which `close` leaves open.
    empty.closeAllConnections();
    await backend.close();
    rmSync(folder, { recursive: true });
  }
}
