/*
 * Checks the text that a payment card shows for its kind and status, using the real translations.
 */
import { expect, test } from 'vitest';
import type { PaymentCard, PaymentState } from '@/core/storage/messageExt';
import { t } from '@/i18n/translate';
import { statusText } from './paymentView';

test.for<[PaymentCard['kind'], PaymentState, string]>([
  ['request', { status: 'pending' }, 'Requested'],
  ['pay', { status: 'pending' }, 'Awaiting payment'],
  ['request', { status: 'paid', verified: true }, 'Paid · verified'],
  ['pay', { status: 'paid' }, 'Marked as paid'],
  ['pay', { status: 'failed' }, 'Payment failed'],
])('a card of kind %s that is %j reads "%s"', ([kind, state, text]) => {
  // `statusText` reads only `kind` from the card, so the cast stands in for the other fields.
  expect(statusText(t, { kind } as PaymentCard, state)).toBe(text);
});
