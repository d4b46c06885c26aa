import type { PaymentCard } from '@/core/storage/messageExt';
import {
  isValidAmountPaise,
  isValidVpa,
  MAX_PAYMENT_NOTE,
  MAX_PAYMENT_PAISE,
  MIN_PAYMENT_PAISE,
  PAYMENT_REFERENCE,
} from '@/messages/cards/paymentCard';
import { withoutLoneSurrogates } from '@/messages/format/untrusted';

export type TypedAmount = { ok: true; paise: number } | { ok: false; error: string };

export interface UpiPayment {
  vpa: string;
  name?: string;
  amountPaise: number;
  note?: string;
  ref?: string;
}

export const MAX_UPI_NAME = 64;
/** Without I, O, 0 and 1, which people mistake for each other. */
const REFERENCE_LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
/** Characters that UPI apps refuse in links, or read as part of the link's syntax. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
const FORBIDDEN = /[\0-\x1f\x7f&?=#%+<>"`{}|^~[\]\\;:*$!]/g;

/** Converts a typed amount to paise. */
export function parseAmount(text: string): TypedAmount {
  const typed = text.replace(/[₹\s]/g, '').replace(/^INR/i, '');
  // Refuse "99,50", where the comma means a decimal point.
  const plain = /,\d{1,2}$/.test(typed) ? '' : typed.replaceAll(',', '');
  const [, rupees, fraction = ''] = /^(\d{1,7})(?:\.(\d{1,2}))?$/.exec(plain) ?? [];
  if (!rupees) return { ok: false, error: 'Enter an amount like 250 or 99.50' };
  const paise = Number(rupees) * 100 + Number(fraction.padEnd(2, '0'));
  if (paise < MIN_PAYMENT_PAISE) return { ok: false, error: 'The minimum amount is ₹1' };
  if (paise > MAX_PAYMENT_PAISE) return { ok: false, error: 'The maximum amount is ₹1,00,000' };
  return { ok: true, paise };
}

/** Formats the amount in rupees, such as "99.00". */
export const upiAmount = (paise: number): string => (paise / 100).toFixed(2);

/**
 * Returns null for an invalid address. Lowercases the bank's part, because only that ignores case.
 */
export function normalizeVpa(text: string): string | null {
  const vpa = text.trim().replace(/@[^@]*$/, (bank) => bank.toLowerCase());
  return isValidVpa(vpa) ? vpa : null;
}

export const sanitizeUpiText = (text: string, maxLength: number): string =>
  withoutLoneSurrogates(
    text.replace(FORBIDDEN, ' ').replace(/\s+/g, ' ').trim().slice(0, maxLength),
  );

/** Creates the reference under which the payer's bank lists the payment. */
export function generatePaymentRef(randomBytes: (length: number) => Uint8Array): string {
  const bytes = randomBytes(16);
  // 17 letters from 16 random bytes, so the first byte is used twice.
  const letters = [...bytes, ...bytes.slice(0, 1)].map((byte) => REFERENCE_LETTERS[byte % 32]);
  return `HLU${letters.join('')}`;
}

/** Builds the link that opens a UPI app. UPI QR codes contain the same link. */
export function buildUpiUrl({ vpa, name = '', amountPaise, note = '', ref }: UpiPayment): string {
  if (!isValidVpa(vpa)) throw new Error('Invalid UPI id');
  if (!isValidAmountPaise(amountPaise)) throw new Error('Amount must be between ₹1 and ₹1,00,000');
  if (ref && !PAYMENT_REFERENCE.test(ref)) throw new Error('Invalid reference');
  const payee = encode(sanitizeUpiText(name, MAX_UPI_NAME));
  const about = encode(sanitizeUpiText(note, MAX_PAYMENT_NOTE));
  const parameters = [
    `pa=${vpa}`,
    payee && `pn=${payee}`,
    `am=${upiAmount(amountPaise)}`,
    'cu=INR',
    about && `tn=${about}`,
    ref && `tr=${ref}`,
  ];
  return `upi://pay?${parameters.filter(Boolean).join('&')}`;
}

/** Null for a card that is paid by link. */
export function upiUrlForCard(card: PaymentCard): string | null {
  if (card.method !== 'upi') return null;
  const { payeeVpa: vpa, payeeName: name, amountPaise, note, ref } = card;
  return buildUpiUrl({ vpa, name, amountPaise, note, ref });
}

/** Also encodes the characters that `encodeURIComponent` keeps, because some UPI apps need that. */
const encode = (text: string) =>
  encodeURIComponent(text).replace(/[!'()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`);
