/*
 * Times one broadcast from SQL until 1,000 joined clients have received it, and compares that with
 * a plain websocket server sending the same message to as many clients. Both groups connect before
 * the timing starts, and a run ends when every client of its group has heard one message. The
 * servers are closed and the folder is removed even if a run fails.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { WebSocket, WebSocketServer } from 'ws';
import { askService } from '../test/askService.ts';
import { type BenchRow, compare } from '../test/bench.ts';
import { startBackend } from './server.ts';
import { PUBLIC_KEY } from './tokens.ts';

const CLIENTS = 1000;
const TOPIC = 'everyone';
const MESSAGE = { id: 1, words: 'x'.repeat(300) };

/**
 * Measures one broadcast from SQL until the last client has received it. The floor is the same
 * broadcast over plain websockets.
 */
export async function bench(): Promise<BenchRow[]> {
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-bench-'));
  const backend = await startBackend({
    databaseUrl: await askService('database'),
    folder,
    delivery: { connectMs: 0 },
  });
  const bare = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(bare, 'listening');
  try {
    const bareClients = await connect(`ws://127.0.0.1:${(bare.address() as AddressInfo).port}`);
    const clients = await connect(
      `${backend.address.replace('http', 'ws')}/realtime/v1/websocket?vsn=2.0.0&apikey=${PUBLIC_KEY}`,
    );
    await join(clients, backend.tokens.sign({ role: 'service_role' }));

    // Serialized once for all clients, so the floor holds no encoding per client.
    const text = JSON.stringify([null, null, TOPIC, 'broadcast', MESSAGE]);
    const row = await compare(
      'one broadcast to 1,000 open connections',
      1.5,
      async () => {
        // The listeners must be in place before the send, because `once` misses earlier messages
        // and would then wait forever.
        const arrival = allHear(bareClients);
        for (const client of bare.clients) client.send(text);
        await arrival;
      },
      async () => {
        const arrival = allHear(clients);
        await backend.database.asOwner((query) =>
          query(`select realtime.send($1, 'said', $2)`, [MESSAGE, TOPIC]),
        );
        await arrival;
      },
    );
    return [row];
  } finally {
    bare.close();
    // Closing the server does not end connections that are already open.
    for (const client of bare.clients) client.terminate();
    await backend.close();
    rmSync(folder, { recursive: true });
  }
}

const connect = (address: string) =>
  Promise.all(
    Array.from({ length: CLIENTS }, async () => {
      const client = new WebSocket(address);
      await once(client, 'open');
      return client;
    }),
  );

async function join(clients: WebSocket[], token: string) {
  // Without presence or `replication_ready`, the reply is the only message that a join causes, so
  // none is left over to end the first measurement early.
  const answers = allHear(clients);
  const payload = { config: { private: true }, access_token: token };
  for (const client of clients)
    client.send(JSON.stringify(['1', '1', `realtime:${TOPIC}`, 'phx_join', payload]));
  await answers;
}

const allHear = (clients: WebSocket[]) =>
  Promise.all(clients.map((client) => once(client, 'message')));
