/*
 * Runs the `payment-link` function against a local gateway that records the links it creates. The
 * backend and the gateway are shared by the tests, and `functionSettings` is the very object that
 * the backend was given, so changing its fields changes what the function sees on the next
 * request.
 */
import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeEach, expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { startPaymentGateway } from '../../test/paymentGateway.ts';
import { expectWarnings } from '../../test/warnings.ts';

const gateway = await startPaymentGateway();
const functionSettings: Record<string, string> = {};
const backend = await ownBackend({ functionSettings });
const asha = await backend.signedIn('asha');
const bela = await backend.signedIn('bela');
const stranger = await backend.signedIn('stranger');

beforeEach(() => {
  // Both objects are changed in place, because the gateway and the backend hold on to them. This
  // also restores the secret that the first test empties.
  gateway.links.length = 0;
  const PAYMENT_LINK_USER_IDS = `${asha.id}, ${bela.id}`;
  Object.assign(functionSettings, gateway.settings, { PAYMENT_LINK_USER_IDS });
});

/** Returns the response, or the status code of an error. */
async function ask(who: SupabaseClient, body: object) {
  const { data, error } = await who.functions.invoke('payment-link', { body });
  return error ? error.context.status : data;
}

const WISH = {
  action: 'create',
  amountPaise: 25_000,
  description: 'Lunch',
  reference: `HLU${'A'.repeat(17)}`,
};

test('links are offered only with keys, and only to the accounts on the list', async () => {
  expect(await ask(asha, { action: 'status' })).toEqual({ configured: true, allowed: true });
  expect(await ask(stranger, { action: 'status' })).toEqual({ configured: true, allowed: false });
  expect(await ask(stranger, WISH)).toBe(403);
  expect(await ask(backend.signedOut, WISH)).toBe(401);

  // An empty secret counts as missing, so even a listed account is refused.
  functionSettings.PAYMENT_KEY_SECRET = '';
  expect(await ask(asha, { action: 'status' })).toEqual({ configured: false, allowed: false });
  expect(await ask(asha, WISH)).toBe(403);
  expect(gateway.links).toEqual([]);
});

test('only the person who created a payment link can check whether it was paid', async () => {
  const { shortUrl, linkId } = await ask(asha, WISH);
  expect(gateway.links).toMatchObject([{ short_url: shortUrl, amount: 25_000, currency: 'INR' }]);
  expect(await ask(asha, { action: 'check', linkId })).toEqual({ status: 'created' });
  expect(await ask(bela, { action: 'check', linkId })).toBe(404);
  // This id fails `LINK_ID`, so it is never put into a URL.
  expect(await ask(asha, { action: 'check', linkId: `x/../${linkId}` })).toBe(404);
});

test('an invalid request does not reach the gateway, and a refusal by the gateway is reported as a failure', async () => {
  // Each entry spoils one field of `WISH`. The amounts lie just outside 100 to 10,000,000 paise,
  // and 81 characters are one too many.
  const mistakes = [
    { amountPaise: 99 },
    { amountPaise: 10_000_001 },
    { amountPaise: '25000' },
    { description: 'x'.repeat(81) },
    { reference: 'mine' },
  ];
  for (const mistake of mistakes) expect(await ask(asha, { ...WISH, ...mistake })).toBe(400);
  expect(gateway.links).toEqual([]);

  expectWarnings(/the gateway failed/);
  // The first request uses up the reference, so the gateway refuses the second, which logs the
  // expected warning.
  await ask(asha, WISH);
  expect(await ask(asha, WISH)).toBe(502);
});
