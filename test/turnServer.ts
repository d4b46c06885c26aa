import { createHmac } from 'node:crypto';
import { createSocket, type Socket } from 'node:dgram';
import { once } from 'node:events';
import { createRequire } from 'node:module';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';

/** Nothing listens at this address. A test that needs a relay inserts its own port. */
export const TURN_SETTINGS = {
  TURN_SECRET: 'shared with the relay',
  TURN_URLS: 'turn:127.0.0.1:3',
};

/** Starts a relay for calls that knows the backend's secret. The connection to it can be cut. */
export async function startTurnServer() {
  const probe = await bound();
  const relayPort = probe.address().port;
  probe.close();
  // Runs in a worker, because the package leaves sockets and timers behind.
  const relay = new Worker(import.meta.filename, { workerData: { relayPort } });
  await once(relay, 'message');

  const front = await bound();
  /** The sockets to the relay, by the port of the client. Null after the path was cut. */
  const paths = new Map<number, Socket | null>();
  front.on('message', (packet, { port, address }) => {
    if (!paths.has(port))
      paths.set(
        port,
        createSocket('udp4').on('message', (answer) => front.send(answer, port, address)),
      );
    paths.get(port)?.send(packet, relayPort, '127.0.0.1');
  });

  function cutPaths() {
    for (const [port, path] of paths) {
      path?.close();
      paths.set(port, null);
    }
  }
  return {
    port: front.address().port,
    /** Cuts all existing paths for good. Only new ones work. */
    cutPaths,
    async close() {
      cutPaths();
      front.close();
      await relay.terminate();
    },
  };
}

async function bound(): Promise<Socket> {
  const socket = createSocket('udp4').bind(0, '127.0.0.1');
  await once(socket, 'listening');
  return socket;
}

if (!isMainThread && workerData?.relayPort) {
  const passwordOf = (_: object, username: string) =>
    Number.parseInt(username, 10) > Date.now() / 1000
      ? createHmac('sha1', TURN_SETTINGS.TURN_SECRET).update(username).digest('base64')
      : undefined;
  const Turn = createRequire(import.meta.url)('node-turn');
  new Turn({
    listeningIps: ['127.0.0.1'],
    listeningPort: workerData.relayPort,
    authMech: 'long-term',
    realm: 'halu',
    credentials: new Proxy({}, { get: passwordOf }),
    debugLevel: 'OFF',
  }).start();
  parentPort?.postMessage('listening');
}
