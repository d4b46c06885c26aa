import { slices } from '@/core/slices';
import { getSodium, type Sodium } from '@/platform/crypto/sodium';
import type { AddressBookEntry } from '@/platform/system/addressBook';
import { normalizeEmail } from './identifiers';
import {
  addToPlan,
  batchPrefixes,
  type DiscoveredFriend,
  type LookupPlan,
  type LookupRow,
  listFriends,
  matchLookupResults,
  prefixesOf,
} from './lookupPlan';

export interface Findings {
  friends: DiscoveredFriend[];
  /** How many different phone numbers and email addresses were checked. */
  checked: number;
  prefixesSent: number;
}

export interface SearchOptions {
  myEmail?: string;
  onProgress?: (batchesDone: number, batches: number) => void;
}

/** The length of one frame. */
const SLICE_MS = 16;

/**
 * Finds contacts who use Halu. The backend receives only what is passed to `lookUp`, one batch at a
 * time.
 */
export async function findFriends(
  contacts: AddressBookEntry[],
  lookUp: (prefixes: string[]) => Promise<LookupRow[]>,
  { myEmail, onProgress }: SearchOptions = {},
): Promise<Findings> {
  const sodium = await getSodium();
  const plan = await buildLookupPlan(sodium, contacts, normalizeEmail(myEmail));
  const { checked, prefixes } = prefixesOf(plan);
  const batches = batchPrefixes(prefixes);
  const matches: DiscoveredFriend[][] = [];
  for (const batch of batches) {
    matches.push(matchLookupResults(sodium, plan, await lookUp(batch)));
    onProgress?.(matches.length, batches.length);
  }
  return { friends: listFriends(matches.flat()), checked, prefixesSent: prefixes.length };
}

/** Works in slices, so that the screen can be rendered in between. */
async function buildLookupPlan(
  sodium: Sodium,
  contacts: AddressBookEntry[],
  myEmail: string | null,
) {
  const plan: LookupPlan = { keys: [], identifiers: [], contacts: [] };
  let sliceEnd = performance.now() + SLICE_MS;
  for (const some of slices(contacts, 100)) {
    addToPlan(sodium, plan, some, myEmail);
    if (performance.now() < sliceEnd) continue;
    await new Promise<void>((resolve) => setTimeout(resolve));
    sliceEnd = performance.now() + SLICE_MS;
  }
  return plan;
}
