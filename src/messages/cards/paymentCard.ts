/*
 * Checks payment cards and formats their amounts. A card needs a reference, a valid amount in INR
 * and one way to pay, either a UPI address or a link to an accepted host. Amounts are whole paise
 * throughout, which avoids fractions of a rupee in calculations.
 */
import type { PaymentCard } from '@/core/storage/messageExt';
import {
  isInteger,
  isMessageId,
  isObject,
  isOneOf,
  isText,
  matches,
  textOf,
} from '../format/untrusted';

export const MIN_PAYMENT_PAISE = 100;
/**
 * This is ₹1,00,000, and the limit itself is still allowed.
 */
export const MAX_PAYMENT_PAISE = 10_000_000;
export const MAX_PAYMENT_NOTE = 80;
/** A UPI address, like name@bank. */
export const VPA_RE = /^[a-z\d][\w.-]{1,255}@[a-z][a-z\d.-]{1,63}$/i;

export const PAYMENT_REFERENCE = /^[a-z\d]{8,35}$/i;
/**
 * Group 1 is the host. Ports, queries and user names do not match, so the host compared later is
 * the one that is opened.
 */
const LINK = /^https:\/\/([a-z\d.-]+)(\/[\w/.-]*)?$/;

/** The payment provider's host for short links, and the domain of its own pages. */
const SHORT_LINK_HOST = process.env.EXPO_PUBLIC_PAYMENT_SHORT_LINK_HOST || 'rzp.io';
const PAYMENT_DOMAIN = process.env.EXPO_PUBLIC_PAYMENT_DOMAIN || 'razorpay.com';

export function parsePaymentCard(value: unknown): PaymentCard | null {
  if (!isObject(value)) return null;
  const { ref, kind, method, amountPaise, currency, to, payeeVpa, linkUrl } = value;
  if (
    !matches(ref, PAYMENT_REFERENCE) ||
    !isOneOf(kind, ['request', 'pay'] as const) ||
    !isValidAmountPaise(amountPaise) ||
    currency !== 'INR' ||
    !(to === undefined || isMessageId(to))
  )
    return null;
  const card = {
    ref,
    kind,
    amountPaise,
    currency,
    note: textOf(value.note, MAX_PAYMENT_NOTE),
    payeeName: textOf(value.payeeName, 64),
    to,
  } as const;
  // Only the fields of the chosen method are copied, so a UPI card never carries a link.
  if (method === 'upi') return isValidVpa(payeeVpa) ? { ...card, method, payeeVpa } : null;
  if (method !== 'link' || !isTrustedPaymentLink(linkUrl)) return null;
  return { ...card, method, linkUrl, linkId: textOf(value.linkId, 64) };
}

export const isValidAmountPaise = (value: unknown): value is number =>
  isInteger(value, MIN_PAYMENT_PAISE, MAX_PAYMENT_PAISE);

export const isValidVpa = (value: unknown): value is string =>
  isText(value, 320) && VPA_RE.test(value);

export function isTrustedPaymentLink(value: unknown): value is string {
  const host = isText(value, 256) && LINK.exec(value)?.[1];
  if (!host) return false;
  // The dot before the domain matters: without it, a host that merely ends in the same letters
  // would pass.
  return host === SHORT_LINK_HOST || host === PAYMENT_DOMAIN || host.endsWith(`.${PAYMENT_DOMAIN}`);
}

/** For example "₹1,00,000". Paise are shown only if there are any. */
export function formatINR(paise: number): string {
  // Puts a comma wherever pairs of digits and then three final digits follow: 1234567 becomes
  // 12,34,567.
  const rupees = String(Math.floor(paise / 100)).replace(/\B(?=(\d\d)*\d{3}$)/g, ',');
  const rest = paise % 100;
  // Padding turns a rest of 5 into "05", so 12305 paise are ₹123.05 and not ₹123.5.
  return rest === 0 ? `₹${rupees}` : `₹${rupees}.${String(rest).padStart(2, '0')}`;
}
