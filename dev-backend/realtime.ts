import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import type { Service } from './http.ts';

export async function createRealtime(_: object) {
  const serve: Service = async () => ({ status: 501 });
  return {
    serve,
    upgrade(_request: IncomingMessage, socket: Duplex, _head: Buffer) {
      socket.end();
    },
    async close() {},
  };
}
