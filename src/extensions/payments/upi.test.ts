/*
 * Checks how typed amounts and addresses are read, and that the UPI links built from them keep
 * their exact form whatever the name, note or reference contains.
 */
import { expect, test } from 'vitest';
import type { PaymentCard } from '@/core/storage/messageExt';
import { buildUpiUrl, generatePaymentRef, normalizeVpa, parseAmount, upiUrlForCard } from './upi';

const FORMAT = 'Enter an amount like 250 or 99.50';

// Spaces go first, so "₹1,250, 5 " becomes "1,250,5" and is refused for the single digit after its
// last comma. "12345678" fails because at most seven digits may stand before the point.
test.each([
  ['₹ 1,250.5', 125_050],
  ['inr 99', 9900],
  ['1,00,000', 10_000_000],
  ['99,50', FORMAT],
  ['₹1,250, 5 ', FORMAT],
  ['99 INR', FORMAT],
  ['.5', FORMAT],
  ['5.', FORMAT],
  ['12345678', FORMAT],
  ['0.99', 'The minimum amount is ₹1'],
  ['100000.01', 'The maximum amount is ₹1,00,000'],
])('the typed amount "%s" is read as: %s', (text, paiseOrError) => {
  const amount = parseAmount(text);
  expect(amount.ok ? amount.paise : amount.error).toBe(paiseOrError);
});

test.each([
  [' Asha.K@OkBank ', 'Asha.K@okbank'],
  ['asha', null],
  ['asha@', null],
  ['asha@home@bank', null],
])('the typed UPI address "%s" is read as %s', (text, vpa) => {
  expect(normalizeVpa(text)).toBe(vpa);
});

test('a name, note or reference cannot change the amount in a payment link', () => {
  const payment = { vpa: 'name@bank', amountPaise: 25_050, ref: 'HLU12345' };
  expect(buildUpiUrl({ ...payment, name: "Baker's", note: 'Dinner (Friday)' })).toBe(
    'upi://pay?pa=name@bank&pn=Baker%27s&am=250.50&cu=INR&tn=Dinner%20%28Friday%29&tr=HLU12345',
  );
  // The name has only forbidden characters, so `pn` is left out. In the note they become spaces,
  // which are then merged. The lone surrogate must go too, because `encodeURIComponent` throws on
  // it.
  expect(buildUpiUrl({ ...payment, name: '&:!', note: 'Tea: 1 & 2!&am=1\ud83d' })).toBe(
    'upi://pay?pa=name@bank&am=250.50&cu=INR&tn=Tea%201%202%20am%201&tr=HLU12345',
  );
  expect(() => buildUpiUrl({ ...payment, vpa: 'name@bank&am=1' })).toThrow('Invalid UPI id');
  expect(() => buildUpiUrl({ ...payment, amountPaise: 99 })).toThrow('Amount must be between');
  expect(() => buildUpiUrl({ ...payment, ref: 'A&am=1000' })).toThrow('Invalid reference');
});

test('only cards that are paid by UPI have a UPI link', () => {
  const card = {
    ref: 'HLU12345',
    kind: 'pay',
    method: 'upi',
    payeeVpa: 'name@bank',
    amountPaise: 100,
    currency: 'INR',
  } satisfies PaymentCard;
  expect(upiUrlForCard(card)).toBe('upi://pay?pa=name@bank&am=1.00&cu=INR&tr=HLU12345');
  expect(upiUrlForCard({ ...card, method: 'link', linkUrl: 'https://x' })).toBeNull();
});

test('a payment reference has 20 letters and digits', () => {
  // Fixed bytes make the result repeatable. They wrap at 256, so index 7 gives 259, stored as 3.
  // "HLU" and 17 letters make 20.
  const ref = generatePaymentRef((length) => new Uint8Array(length).map((_, i) => i * 37));
  expect(ref).toMatch(/^HLU[A-HJ-NP-Z2-9]{17}$/);
});
