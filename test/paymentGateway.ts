/*
 * Imitates a payment gateway on a local port and runs the real payment function against it. A test
 * calls `answer` with a request, the function calls this server with the settings made here, and
 * the new link appears in `links`. The returned object is shared with the server, so a test can
 * change a link's status or `shortHost` between requests.
 */
import { randomUUID } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterAll } from 'vitest';
import { PUBLIC_KEY } from '../dev-backend/tokens.ts';
import { handle } from '../supabase/functions/payment-link/handler.ts';

interface Link {
  id: string;
  short_url: string;
  status: string;
  amount: number;
  reference_id: string;
}

const FIELDS = ['amount', 'currency', 'reference_id', 'description', 'notes'];
/**
 * The order matters: the values are joined as "test-key:test-secret", the form that Basic
 * authentication expects.
 */
const KEYS = { PAYMENT_KEY_ID: 'test-key', PAYMENT_KEY_SECRET: 'test-secret' };

/** Starts a payment gateway for one test file. It refuses the same requests as the real one. */
export async function startPaymentGateway() {
  const links: Link[] = [];
  // `settings` stays empty until the port is known. `answer` reads it at each call, so it sees the
  // later value.
  const gateway = { links, shortHost: 'rzp.io', settings: {}, answer };

  const server = createServer(async (request, response) => {
    const say = (status: number, body: object) =>
      response.writeHead(status).end(JSON.stringify(body));
    const refuse = (status: number, description: string) => say(status, { error: { description } });
    if (request.headers.authorization !== `Basic ${btoa(Object.values(KEYS).join(':'))}`)
      return refuse(401, 'Authentication failed');
    // A GET asks for one link by its id. Any other method is taken as a wish for a new link.
    if (request.method === 'GET') {
      const link = links.find(({ id }) => request.url === `/v1/payment_links/${id}`);
      return link ? say(200, link) : refuse(400, 'The id provided does not exist');
    }
    const wish = (await json(request)) as Link;
    // One unknown field refuses the whole request, so nothing is stored.
    if (Object.keys(wish).some((field) => !FIELDS.includes(field)))
      return refuse(400, 'Extra field');
    // A reference can be used for one link only, so repeating a request does not make a second
    // link.
    if (links.some(({ reference_id }) => reference_id === wish.reference_id))
      return refuse(400, 'The reference was used before');
    // The id and the short address share this code: "1a2b3c4d" gives "plink_1a2b3c4d" and a path
    // that ends in "/i/1a2b3c4d".
    const code = randomUUID().slice(0, 8);
    const short_url = `https://${gateway.shortHost}/i/${code}`;
    links.push({ ...wish, id: `plink_${code}`, short_url, status: 'created' });
    say(200, links.at(-1) ?? {});
  });
  // Port 0 lets the system choose a free port, which can be read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  afterAll(() => void server.close());
  const { port } = server.address() as AddressInfo;
  gateway.settings = { ...KEYS, PAYMENT_GATEWAY_URL: `http://127.0.0.1:${port}` };

  /** Runs the function for a request to the shared backend, which has no payment keys itself. */
  function answer(request: Request, makerId: string): Promise<Response> {
    // `makerId` is the only id passed as allowed to make links. The backend's address comes from
    // the request itself.
    return handle(request, {
      ...gateway.settings,
      PAYMENT_LINK_USER_IDS: makerId,
      SUPABASE_URL: new URL(request.url).origin,
      SUPABASE_ANON_KEY: PUBLIC_KEY,
    });
  }

  return gateway;
}
