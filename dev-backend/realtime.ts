/*
 * Serves live messages over websockets and HTTP. An upgrade request is checked for a valid key,
 * and then a `Connection` handles that client's frames until it closes. All connections share the
 * topics, the delivery of broadcasts from the database and one presence limit. Rights come from a
 * database function, which both joins and HTTP broadcasts ask through `rightsOn`.
 */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { WebSocketServer } from 'ws';
import type { Claims, Database } from './database.ts';
import { fieldsOf } from './frames.ts';
import { json, Refusal, readJson, type Service } from './http.ts';
import { Connection } from './realtimeConnection.ts';
import { type DeliveryOptions, deliverMessages, limitTo } from './realtimeDelivery.ts';
import { type Rights, Topics } from './realtimeTopics.ts';
import type { Tokens } from './tokens.ts';

export interface RealtimeOptions {
  database: Database;
  tokens: Tokens;
  pingEveryMs?: number;
  /** Time until a refused join is answered. The client's next messages wait until then. */
  refusalMs?: number;
  delivery?: DeliveryOptions;
}

const MAX_FRAME_BYTES = 1024 * 1024;
const MAX_TOPIC_LENGTH = 255;

/** Live messages: broadcasts from clients and from the database, and presence. */
export async function createRealtime(options: RealtimeOptions) {
  const { database, tokens, pingEveryMs = 30_000, refusalMs = 5000 } = options;
  const topics = new Topics();
  const connections = new Set<Connection>();
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES });

  const rightsOn = async (claims: Claims, topic: unknown): Promise<Rights> => {
    // An unusable topic gives no rights instead of an error, so it is refused like any topic
    // without permission, and the database is not asked.
    if (!isTopic(topic)) return { receives: [], sends: [] };
    const [rights] = await database.queryAsCaller(
      { role: 'service_role' },
      { text: 'select * from realtime.rights($1, $2)', values: [claims, topic] },
    );
    return rights as unknown as Rights;
  };

  // Created once per service, so all clients draw on the same budget.
  const mayTellPresence = limitTo(options.delivery?.presencesPerSecond);
  const delivery = await deliverMessages(database, topics, options.delivery);
  const timers = [
    setInterval(() => {
      // Tokens are checked once a second, so a topic can stay open for about a second after its
      // token expires.
      for (const connection of connections) connection.closeExpired();
    }, 1000),
    setInterval(() => {
      for (const connection of connections) connection.ping();
    }, pingEveryMs),
  ];

  /** Sends broadcasts that arrive by HTTP instead of over a websocket. */
  const serve: Service = async (call) => {
    if (call.method !== 'POST' || call.path !== 'api/broadcast')
      return json(404, { message: 'Nothing is served here.' });
    const claims = tokens.caller(call.headers);
    const { messages } = fieldsOf(await readJson(call));
    if (!Array.isArray(messages)) throw new Refusal(400, 'no_messages', 'There are no messages.');
    const wanted = messages.map(fieldsOf);
    // All messages are checked before the first is sent. If the third of three is refused, the
    // first two are not sent either.
    for (const { topic, private: isPrivate } of wanted) {
      const { sends } = await rightsOn(claims, topic);
      if (!isPrivate || !sends.includes('broadcast'))
        throw new Refusal(403, 'unauthorized', 'You may not send to this topic.');
    }
    for (const { topic, event, payload } of wanted) topics.broadcast(String(topic), event, payload);
    return { status: 202 };
  };

  return {
    serve,

    upgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
      const query = new URLSearchParams(request.url?.split('?')[1]);
      const key = query.get('apikey') ?? '';
      // Any other version, or none, is treated as the older protocol.
      const version = query.get('vsn') === '2.0.0' ? '2.0.0' : '1.0.0';
      try {
        // Checked before the handshake, while a plain HTTP response is still possible.
        tokens.check(key);
      } catch {
        socket.end('HTTP/1.1 401 Unauthorized\r\n\r\n');
        return;
      }
      sockets.handleUpgrade(request, socket, head, async (line) => {
        const connection = new Connection(line, version, key, {
          topics,
          tokens,
          refusalMs,
          rightsOn,
          mayTellPresence,
          connect: delivery.connect,
          readyMs: options.delivery?.readyMs ?? (() => 0),
        });
        // The timers reach a connection only through this set. `serve` returns when the connection
        // has ended, and then it is removed.
        connections.add(connection);
        await connection.serve();
        connections.delete(connection);
      });
    },

    async close() {
      // The timers and clients go first, so that nothing uses the delivery when it stops.
      for (const timer of timers) clearInterval(timer);
      for (const socket of sockets.clients) socket.terminate();
      await delivery.stop();
    },
  };
}

/** Postgres cannot store null characters. */
const isTopic = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_TOPIC_LENGTH && !value.includes('\0');
