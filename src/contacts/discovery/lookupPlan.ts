import type { Answer } from '@schema';
import type { Sodium } from '@/platform/crypto/sodium';
import type { AddressBookEntry } from '@/platform/system/addressBook';
import { alphabet } from '../people';
import { normalizeEmail, normalizePhone } from './identifiers';

export type IdentifierKind = 'phone' | 'email';
export type LookupRow = Answer<'discovery_lookup'>[number];

/**
 * One place in both lists for each number and address. It never leaves the device; only its prefixes
 * do. Thousands of whole hashes would cost more to keep than to make, so a key is a hash's first six
 * bytes as a number, and the whole hash is made again for the few that are answered.
 */
export interface LookupPlan {
  keys: number[];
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

/** Of every usable number and address, except for the person's own address. */
export function hashesOf(
  sodium: Sodium,
  { phones, emails }: AddressBookEntry,
  myEmail: string | null = null,
): Uint8Array[] {
  const hashes: Uint8Array[] = [];
  for (const written of phones) {
    const phone = normalizePhone(written);
    if (phone) hashes.push(identifierHash(sodium, 'phone', phone));
  }
  for (const written of emails) {
    const email = normalizeEmail(written);
    if (email && email !== myEmail) hashes.push(identifierHash(sodium, 'email', email));
  }
  return hashes;
}

export function keyOf(hash: Uint8Array): number {
  let key = 0;
  for (let at = 0; at < KEY_BYTES; at++) key = key * 256 + (hash[at] ?? 0);
  return key;
}

/**
 * How many different hashes there are, and their prefixes: sorted, so that their order tells nothing
 * of the address book's.
 */
export function prefixesOf({ keys }: LookupPlan): { checked: number; prefixes: string[] } {
  const prefixes: string[] = [];
  let checked = 0;
  let [lastKey, lastPrefix] = [-1, -1];
  new Float64Array(keys).sort().forEach((key) => {
    const prefix = Math.floor(key / KEYS_PER_PREFIX);
    if (key !== lastKey) checked++;
    if (prefix !== lastPrefix) prefixes.push(`${HEX[prefix >> 8]}${HEX[prefix & 255]}`);
    lastKey = key;
    lastPrefix = prefix;
  });
  return { checked, prefixes };
}

export const batchPrefixes = (prefixes: string[], size = MAX_PREFIXES_PER_REQUEST): string[][] =>
  Array.from({ length: Math.ceil(prefixes.length / size) }, (_, batch) =>
    prefixes.slice(batch * size, (batch + 1) * size),
  );

/** One for each contact whose whole hash is among the rows. Most rows only share a prefix. */
export function matchLookupResults(
  sodium: Sodium,
  { keys, contacts }: LookupPlan,
  rows: LookupRow[],
): DiscoveredFriend[] {
  const rowsByHash = new Map(rows.map((row) => [row.identifier_hash, row]));
  const answered = new Set(rows.map((row) => keyOfText(row.identifier_hash)));
  return contacts
    .filter((_, at) => answered.has(keys[at] ?? -1))
    .flatMap((contact) =>
      hashesOf(sodium, contact).flatMap((hash) => {
        const row = rowsByHash.get(sodium.to_hex(hash));
        return row ? friendOf(row, contact) : [];
      }),
    );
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

function friendOf(row: LookupRow, { name, phones, emails }: AddressBookEntry): DiscoveredFriend {
  const contactName = name || phones[0] || emails[0] || '';
  return {
    userId: row.user_id,
    username: row.username ?? '',
    displayName: row.display_name || row.username || contactName,
    contactNames: [contactName],
  };
}
