import type { Answer } from '@schema';
import { slices } from '@/core/slices';
import type { Sodium } from '@/platform/crypto/sodium';
import type { AddressBookEntry } from '@/platform/system/addressBook';
import { alphabet } from '../people';
import { normalizeEmail, normalizePhone } from './identifiers';

export type IdentifierKind = 'phone' | 'email';
export type LookupRow = Answer<'discovery_lookup'>[number];

/**
 * Three lists with one entry each for every phone number and email address. They never leave the
 * device, only the prefixes do. A key is the first six bytes of a hash, as a number. Keeping
 * thousands of whole hashes would cost more than computing them again for the few that match.
 */
export interface LookupPlan {
  keys: number[];
  /** Normalised. Only email addresses have an "@". */
  identifiers: string[];
  contacts: AddressBookEntry[];
}

export interface DiscoveredFriend {
  userId: string;
  /** Empty until the person has chosen one. */
  username: string;
  displayName: string;
  /** The person's names in the address book. */
  contactNames: string[];
}

/** Part of every hash. The backend uses the same label. */
export const DISCOVERY_HASH_VERSION = 'halu-discovery-v1';
/**
 * In hexadecimal characters. There are 65,536 prefixes, and tens of thousands of mobile numbers
 * share each.
 */
export const PREFIX_LENGTH = 4;
export const MAX_PREFIXES_PER_REQUEST = 2000;

const KEY_BYTES = 6;
const KEYS_PER_PREFIX = 16 ** (2 * KEY_BYTES - PREFIX_LENGTH);
const HEX = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'));

export const identifierHash = (sodium: Sodium, kind: IdentifierKind, normalized: string) =>
  sodium.crypto_hash_sha256(`${DISCOVERY_HASH_VERSION}|${kind}|${normalized}`);

/** Adds every usable number and address, except for the person's own address. */
export function addToPlan(
  sodium: Sodium,
  plan: LookupPlan,
  contacts: AddressBookEntry[],
  myEmail: string | null,
): void {
  const add = (contact: AddressBookEntry, kind: IdentifierKind, identifier: string | null) => {
    if (!identifier || identifier === myEmail) return;
    plan.keys.push(keyOf(identifierHash(sodium, kind, identifier)));
    plan.identifiers.push(identifier);
    plan.contacts.push(contact);
  };
  for (const contact of contacts) {
    for (const written of contact.phones) add(contact, 'phone', normalizePhone(written));
    for (const written of contact.emails) add(contact, 'email', normalizeEmail(written));
  }
}

function keyOf(hash: Uint8Array): number {
  let key = 0;
  for (let at = 0; at < KEY_BYTES; at++) key = key * 256 + (hash[at] ?? 0);
  return key;
}

/**
 * Returns the number of different hashes, and their prefixes. The prefixes are sorted, so that they
 * reveal nothing about the order of the address book.
 */
export function prefixesOf({ keys }: LookupPlan): { checked: number; prefixes: string[] } {
  // For each prefix, the position of its first key, counted from 1. Faster than sorting the keys.
  const firsts = new Uint32Array(16 ** PREFIX_LENGTH);
  const further = new Set<number>();
  keys.forEach((key, at) => {
    const prefix = Math.floor(key / KEYS_PER_PREFIX);
    const first = firsts[prefix];
    if (!first) firsts[prefix] = at + 1;
    else if (keys[first - 1] !== key) further.add(key);
  });
  const prefixes: string[] = [];
  for (let prefix = 0; prefix < firsts.length; prefix++)
    if (firsts[prefix]) prefixes.push(`${HEX[prefix >> 8]}${HEX[prefix & 255]}`);
  return { checked: prefixes.length + further.size, prefixes };
}

export const batchPrefixes = (prefixes: string[], size = MAX_PREFIXES_PER_REQUEST): string[][] =>
  slices(prefixes, size);

/**
 * Returns a friend for each contact whose whole hash is among the rows. Most rows only share a
 * prefix.
 */
export function matchLookupResults(
  sodium: Sodium,
  { keys, identifiers, contacts }: LookupPlan,
  rows: LookupRow[],
): DiscoveredFriend[] {
  if (rows.length === 0) return [];
  const rowsByKey = new Map<number, LookupRow[]>();
  for (const row of rows) {
    const key = keyOfText(row.identifier_hash);
    rowsByKey.set(key, [...(rowsByKey.get(key) ?? []), row]);
  }
  const friends: DiscoveredFriend[] = [];
  contacts.forEach((contact, at) => {
    const answered = rowsByKey.get(keys[at] ?? -1);
    if (!answered) return;
    const identifier = identifiers[at] ?? '';
    const hash = identifierHash(sodium, identifier.includes('@') ? 'email' : 'phone', identifier);
    const row = answered.find(({ identifier_hash }) => spells(identifier_hash, hash));
    if (row) friends.push(friendOf(row, contact));
  });
  return friends;
}

/** Returns each person once, with all their contact names, sorted by the first of these names. */
export function listFriends(matches: DiscoveredFriend[]): DiscoveredFriend[] {
  const friends = new Map<string, DiscoveredFriend>();
  for (const match of matches) {
    const names = new Set(friends.get(match.userId)?.contactNames);
    for (const name of match.contactNames) names.add(name);
    friends.set(match.userId, { ...match, contactNames: [...names] });
  }
  const firstName = ({ contactNames }: DiscoveredFriend) => contactNames[0] ?? '';
  return [...friends.values()].sort((a, b) => alphabet.compare(firstName(a), firstName(b)));
}

const keyOfText = (hash: string): number => Number.parseInt(hash.slice(0, 2 * KEY_BYTES), 16);

const spells = (text: string, hash: Uint8Array): boolean =>
  hash.every((byte, at) => text.startsWith(HEX[byte] ?? '', 2 * at));

function friendOf(row: LookupRow, { name, phones, emails }: AddressBookEntry): DiscoveredFriend {
  const contactName = name || phones[0] || emails[0] || '';
  return {
    userId: row.user_id,
    username: row.username ?? '',
    displayName: row.display_name || row.username || contactName,
    contactNames: [contactName],
  };
}
