import type { Answer } from '@schema';
import type { Sodium } from '@/platform/crypto/sodium';
import type { AddressBookEntry } from '@/platform/system/addressBook';
import { normalizeEmail, normalizePhone } from './identifiers';

export type IdentifierKind = 'phone' | 'email';
export type LookupRow = Answer<'discovery_lookup'>[number];

/** The names of the contacts behind each hash. It never leaves the device: only prefixes do. */
export type LookupPlan = Map<string, string[]>;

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
/** One of 65,536: some 150,000 Indian numbers share each. */
export const PREFIX_LENGTH = 4;
export const MAX_PREFIXES_PER_REQUEST = 2000;

const alphabet = new Intl.Collator();

export const identifierHash = (sodium: Sodium, kind: IdentifierKind, normalized: string): string =>
  sodium.to_hex(sodium.crypto_hash_sha256(`${DISCOVERY_HASH_VERSION}|${kind}|${normalized}`));

/** Takes in every usable number and address of a contact, except for the person's own address. */
export function addToPlan(
  sodium: Sodium,
  plan: LookupPlan,
  { name, phones, emails }: AddressBookEntry,
  myEmail: string | null,
): void {
  const contactName = name || phones[0] || emails[0] || '';
  const add = (kind: IdentifierKind, normalized: string | null) => {
    if (normalized === null || normalized === myEmail) return;
    const hash = identifierHash(sodium, kind, normalized);
    const names = plan.get(hash);
    if (names) names.push(contactName);
    else plan.set(hash, [contactName]);
  };
  for (const phone of phones) add('phone', normalizePhone(phone));
  for (const email of emails) add('email', normalizeEmail(email));
}

/** Sorted, so that their order tells nothing of the address book's. */
export function prefixesOf(plan: LookupPlan): string[] {
  const prefixes = new Set<string>();
  for (const hash of plan.keys()) prefixes.add(hash.slice(0, PREFIX_LENGTH));
  return [...prefixes].sort();
}

export const batchPrefixes = (prefixes: string[], size = MAX_PREFIXES_PER_REQUEST): string[][] =>
  Array.from({ length: Math.ceil(prefixes.length / size) }, (_, batch) =>
    prefixes.slice(batch * size, (batch + 1) * size),
  );

/** Most rows are strangers who only share a prefix with a contact. */
export function matchLookupResults(plan: LookupPlan, rows: LookupRow[]): DiscoveredFriend[] {
  const friends = new Map<string, DiscoveredFriend>();
  for (const row of rows) {
    const names = plan.get(row.identifier_hash);
    if (!names) continue;
    const known = friends.get(row.user_id)?.contactNames ?? [];
    friends.set(row.user_id, {
      userId: row.user_id,
      username: row.username ?? '',
      displayName: row.display_name || row.username || names[0] || '',
      contactNames: [...new Set([...known, ...names])],
    });
  }
  const firstName = ({ contactNames }: DiscoveredFriend) => contactNames[0] ?? '';
  return [...friends.values()].sort((a, b) => alphabet.compare(firstName(a), firstName(b)));
}
