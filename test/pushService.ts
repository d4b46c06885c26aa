import { randomUUID } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import type { Push } from '../supabase/functions/send-push/pushService.ts';

const failed = (error: string) => ({ status: 'error', message: 'Failed', details: { error } });
const GONE = failed('DeviceNotRegistered');
const NO_KEY = failed('InvalidCredentials');

/**
 * Replaces Expo's push service, and refuses the same requests. The first word of a token decides
 * what happens to it: "foreign" belongs to another app, "dead" is refused in its ticket, and
 * "removed" only in its receipt. Because of a wrong Firebase key, "refused" fails in its ticket and
 * "unsent" in its receipt.
 */
export async function startPushService() {
  const delivered: Push[] = [];
  const receipts = new Map<string, object>();
  /**
   * Each of the next batches waits for one of these promises, and is refused with the status that
   * it resolves to. With 0, the batch is accepted.
   */
  const troubles: Promise<number>[] = [];

  async function answer(
    path: string,
    body: Push[] & { ids: string[]; deviceToken: string },
  ): Promise<[number, object]> {
    if (path === '/delivered') return [200, delivered];
    if (path.endsWith('/push/getReceipts'))
      return [200, { data: Object.fromEntries(body.ids.map((id) => [id, receipts.get(id)])) }];
    if (path.endsWith('/push/getExpoPushToken'))
      return [200, { data: { expoPushToken: `ExponentPushToken[${body.deviceToken}]` } }];
    if (!path.endsWith('/push/send')) return [200, {}];

    const trouble = await troubles.shift();
    if (trouble) return [trouble, { errors: [{ code: 'TOO_MANY_REQUESTS' }] }];
    if (body.length > 100 || body.some(({ to }) => !/^ExponentPushToken\[.+\]$/.test(to)))
      return [400, { errors: [{ code: 'VALIDATION_ERROR' }] }];
    const tokens = body.map(({ to }) => to);
    const details = Object.groupBy(tokens, (to) => (to.includes('[foreign') ? '@other' : '@halu'));
    if (Object.keys(details).length > 1)
      return [400, { errors: [{ code: 'PUSH_TOO_MANY_EXPERIENCE_IDS', details }] }];
    return [200, { data: body.map(deliver) }];
  }

  function deliver(push: Push) {
    const fate = /\w+(?=-)/.exec(push.to)?.[0] ?? '';
    const refusal = { dead: GONE, refused: NO_KEY }[fate];
    if (refusal) return refusal;
    const id = randomUUID();
    receipts.set(id, { removed: GONE, unsent: NO_KEY }[fate] ?? { status: 'ok' });
    delivered.push(push);
    return { status: 'ok', id };
  }

  const server = createServer(async (request, response) => {
    const body = request.method === 'POST' ? await json(request) : null;
    const [status, data] = await answer(request.url ?? '', body as never);
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(data));
  });
  // With the default of 5 s, a caller that was busy for that long sends over a closed connection.
  server.keepAliveTimeout = 120_000;
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    delivered,
    troubles,
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}

export const pushToken = (fate = 'alive') => `ExponentPushToken[${fate}-${randomUUID()}]`;
