import { getSodium } from '@/platform/crypto/sodium';
import type { AddressBookEntry } from '@/platform/system/addressBook';
import { normalizeEmail } from './identifiers';
import {
  addToPlan,
  batchPrefixes,
  type DiscoveredFriend,
  type LookupPlan,
  type LookupRow,
  matchLookupResults,
  prefixesOf,
} from './lookupPlan';

export interface Findings {
  friends: DiscoveredFriend[];
  /** Different numbers and addresses. */
  checked: number;
  prefixesSent: number;
}

export interface SearchOptions {
  myEmail?: string;
  onProgress?: (batchesDone: number, batches: number) => void;
}

/** Less than a frame. */
const SLICE_MS = 12;

/** `lookUp` is all that the backend hears. It is asked for one batch at a time. */
export async function findFriends(
  contacts: AddressBookEntry[],
  lookUp: (prefixes: string[]) => Promise<LookupRow[]>,
  { myEmail, onProgress }: SearchOptions = {},
): Promise<Findings> {
  const plan = await buildLookupPlan(contacts, normalizeEmail(myEmail));
  const prefixes = prefixesOf(plan);
  const batches = batchPrefixes(prefixes);
  const answers: LookupRow[][] = [];
  for (const batch of batches) {
    // Strangers are dropped at once: a large service answers with tens of thousands.
    answers.push((await lookUp(batch)).filter((row) => plan.has(row.identifier_hash)));
    onProgress?.(answers.length, batches.length);
  }
  const friends = matchLookupResults(plan, answers.flat());
  return { friends, checked: plan.size, prefixesSent: prefixes.length };
}

/** In slices, between which the screen is drawn. */
async function buildLookupPlan(contacts: AddressBookEntry[], myEmail: string | null) {
  const sodium = await getSodium();
  const plan: LookupPlan = new Map();
  let sliceEnd = performance.now() + SLICE_MS;
  for (const contact of contacts) {
    addToPlan(sodium, plan, contact, myEmail);
    if (performance.now() < sliceEnd) continue;
    await new Promise<void>((resolve) => setTimeout(resolve));
    sliceEnd = performance.now() + SLICE_MS;
  }
  return plan;
}
