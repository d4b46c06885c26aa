import dns from 'node:dns/promises';
import { BlockList } from 'node:net';
import type { asServer } from '../_shared/backend.ts';

const WEBHOOK_LIMIT_MS = 5000;

/**
 * Calls the webhooks of the bots in a conversation after a new message. They get only ids. Failed
 * calls are not retried.
 */
export async function callWebhooks(messageId: string, server: ReturnType<typeof asServer>) {
  const { data } = await server.rpc('message_webhooks', { p_message_id: messageId }).throwOnError();
  // Failures are not logged. They are the bot owner's problem, and the address may contain a
  // secret.
  await Promise.allSettled(
    data.map(({ url, ...ids }) => post(url, { type: 'message', ...ids, message_id: messageId })),
  );
}

/**
 * Anybody can choose the address, so it must not lead into the server's own network. A hostname
 * that resolves to another address after the check gains nothing, because no host in that network
 * has a certificate for it.
 */
async function post(url: string, notice: object): Promise<void> {
  const { protocol, hostname } = new URL(url);
  const hosts = protocol === 'https:' ? await dns.lookup(hostname, { all: true }) : [];
  if (hosts.length === 0 || !hosts.every(isPublic)) return;
  const answer = await fetch(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(notice),
    redirect: 'manual',
    signal: AbortSignal.timeout(WEBHOOK_LIMIT_MS),
  });
  await answer.body?.cancel();
}

const isPublic = ({ address, family }: { address: string; family: number }): boolean =>
  family === 4
    ? !SPECIAL_V4.check(address, 'ipv4')
    : GLOBAL_V6.check(address, 'ipv6') && !SPECIAL_V6.check(address, 'ipv6');

/** From IANA's registries of special-purpose addresses. */
const SPECIAL_V4 = networks(`0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16
  172.16.0.0/12 192.0.0.0/24 192.168.0.0/16 198.18.0.0/15 224.0.0.0/3`);
const GLOBAL_V6 = networks('2000::/3');
/** Tunnels, which can lead to any IPv4 address. */
const SPECIAL_V6 = networks('2001::/32 2002::/16');

function networks(list: string): BlockList {
  const all = new BlockList();
  for (const network of list.split(/\s+/)) {
    const [address = '', bits] = network.split('/');
    all.addSubnet(address, Number(bits), address.includes(':') ? 'ipv6' : 'ipv4');
  }
  return all;
}
