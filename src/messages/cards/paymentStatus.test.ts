/*
 * Checks who may move a payment card to which status, and what an accepted update stores. Asha is
 * the creator of each card and Bela the other person, so a "request" is paid by Bela and a "pay"
 * card by Asha.
 */
import { expect, test } from 'vitest';
import type { PaymentCard } from '@/core/storage/messageExt';
import { allowedTransitions, applyPaymentUpdate } from './paymentStatus';

/**
 * Without `to` the card names nobody, and anyone but the creator counts as the other person.
 */
const cardOf = (kind: PaymentCard['kind'], to?: string): PaymentCard => ({
  ref: 'HLU12345',
  kind,
  method: 'upi',
  payeeVpa: 'asha@bank',
  amountPaise: 100,
  currency: 'INR',
  to,
});
const asha = { userId: 'asha', isCreator: true, at: '2026-01-01T00:00:01+00:00' };
const bela = { userId: 'bela', isCreator: false, at: '2026-01-01T00:00:02+00:00' };

test.each([
  ['request', asha, ['paid', 'cancelled']],
  ['request', bela, ['paid', 'failed', 'declined']],
  ['pay', asha, ['paid', 'failed', 'cancelled']],
  ['pay', bela, ['paid']],
] as const)('on a "%s" card, %o may set %o', (kind, actor, statuses) => {
  // A failed payment allows the same steps as a pending one, because a failure is not final.
  for (const status of ['pending', 'failed'] as const)
    expect(allowedTransitions(cardOf(kind), { status }, actor)).toEqual(statuses);
  for (const status of ['paid', 'declined', 'cancelled'] as const)
    expect(allowedTransitions(cardOf(kind), { status }, actor)).toEqual([]);
});

test('only the person named on a payment card can answer it', () => {
  expect(allowedTransitions(cardOf('request', 'chitra'), { status: 'pending' }, bela)).toEqual([]);
  expect(allowedTransitions(cardOf('request', 'bela'), { status: 'pending' }, bela)).not.toEqual(
    [],
  );
});

test('a failed payment can still become paid, and keeps its reference', () => {
  const card = cardOf('request');
  const failed = applyPaymentUpdate(
    card,
    { status: 'pending' },
    { status: 'failed', txnRef: '7' },
    bela,
  );
  expect(failed).toEqual({ status: 'failed', txnRef: '7', updatedBy: 'bela', updatedAt: bela.at });
  if (!failed) return;
  // Setting the same status again gives null, so the second reference does not replace the first.
  expect(applyPaymentUpdate(card, failed, { status: 'failed', txnRef: '8' }, bela)).toBeNull();
  expect(applyPaymentUpdate(card, failed, { status: 'pending' }, bela)).toBeNull();
  // This update has no reference of its own, so the one from the failed attempt is carried over.
  expect(applyPaymentUpdate(card, failed, { status: 'paid' }, bela)).toMatchObject({ txnRef: '7' });
});

test('only the creator of a request can verify a payment, not a person named by the payer', () => {
  const verified = { status: 'paid', verified: true } as const;
  // Bela is named on both kinds of card, so that the missing verification is not caused by a
  // refused update: each of the four may set "paid".
  const outcome = (kind: PaymentCard['kind'], actor: typeof asha) =>
    applyPaymentUpdate(cardOf(kind, 'bela'), { status: 'pending' }, verified, actor)?.verified;
  expect([outcome('request', asha), outcome('request', bela)]).toEqual([true, undefined]);
  // Nobody can verify a "pay" card, because its creator is the person who pays.
  expect([outcome('pay', asha), outcome('pay', bela)]).toEqual([undefined, undefined]);
});
