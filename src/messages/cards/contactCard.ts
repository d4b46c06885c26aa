import type { ContactCard } from '@/core/storage/messageExt';
import { isObject, isText, trimmedTextOf, withoutLoneSurrogates } from '../format/untrusted';

const MAX_ENTRIES = 5;
const PHONE = /^\+?\d[\d ()./-]{2,30}$/;
const EMAIL = /^[^\s@]{1,64}@[^\s@]{1,190}\.[^\s@]{1,60}$/;

export function parseContact(value: unknown): ContactCard | null {
  if (!isObject(value)) return null;
  const name = trimmedTextOf(value.name, 128);
  const phones = entriesOf(value.phones, 32, PHONE);
  const emails = entriesOf(value.emails, 254, EMAIL);
  if (!name || phones.length + emails.length === 0) return null;
  return { name, phones, emails, org: trimmedTextOf(value.org, 128) };
}

/** Cleans a phone number that was typed or copied, so that it fits `PHONE`. */
export function cleanPhone(written: string): string {
  const plain = written
    .replace(/\p{Cf}/gu, '')
    .replace(/\s/g, ' ')
    .replace(/\p{Pd}/gu, '-');
  const [start = ''] = /^[ ()+./-]*/.exec(plain) ?? [];
  const rest = plain.slice(start.length);
  // "(+65) 9123 4567" loses both brackets.
  return (start.includes('+') ? '+' : '') + (start.includes('(') ? rest.replace(')', '') : rest);
}

/** Link that calls the first number or, without one, writes to the first email address. */
export function callOrMailUrl({ phones: [phone], emails: [email = ''] }: ContactCard): string {
  // Encoded, because a "?" in the address could add recipients and text to the email.
  const mailbox = email.split('@').map(encodeURIComponent).join('@');
  // The 0 of "+44 (0)20 …" is only dialled within the country.
  const number = phone?.replace(/^(\+.*)\(0\)/, '$1').replace(/[^\d+]/g, '');
  return number ? `tel:${number}` : `mailto:${mailbox}`;
}

/** The valid entries. An invalid one is skipped. */
function entriesOf(value: unknown, maxLength: number, pattern: RegExp): string[] {
  if (!Array.isArray(value)) return [];
  return value
    .filter((entry) => isText(entry, maxLength))
    .map((entry) => withoutLoneSurrogates(entry).trim())
    .filter((entry) => pattern.test(entry))
    .slice(0, MAX_ENTRIES);
}
