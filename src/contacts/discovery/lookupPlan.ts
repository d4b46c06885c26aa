import type { Answer } from '@schema';
import { slices } from '@/core/slices';
import type { Sodium } from '@/platform/crypto/sodium';
import type { AddressBookEntry } from '@/platform/system/addressBook';
import { alphabet } from '../people';
import { normalizeEmail, normalizePhone } from './identifiers';

export type IdentifierKind = 'phone' | 'email';
export type LookupRow = Answer<'discovery_lookup'>[number];

/**
 * One place in each list for each number and address. It never leaves the device; only its prefixes
 * do. Thousands of whole hashes would cost more to keep than to make, so a key is a hash's first six
 * bytes as a number, and the whole hash is made again for the few that are answered.
 */
export interface LookupPlan {
  keys: number[];
  /** Normalised: only an address has an "@". */
  identifiers: string[];
  contacts: AddressBookEntry[];
}

export interface DiscoveredFriend {
  userId: string;
  /** Empty until they have chosen one. */
  username: string;
  displayName: string;
  /** As the address book calls them. */
  contactNames: string[];
}

/** The backend hashes under the same label. */
export const DISCOVERY_HASH_VERSION = 'halu-discovery-v1';
/** In hexadecimal characters: one of 65,536, which tens of thousands of mobile numbers share. */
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
 * How many different hashes there are, and their prefixes: sorted, so that their order tells nothing
 * of the address book's.
 */
export function prefixesOf({ keys }: LookupPlan): { checked: number; prefixes: string[] } {
  // By prefix, the place of its first key, counted from 1. Quicker than sorting the keys.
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

/** One for each contact whose whole hash is among the rows. Most rows only share a prefix. */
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

/** Each person once, with all their names, in the order of the address book's alphabet. */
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
