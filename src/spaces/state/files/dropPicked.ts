import { fileAt } from '@/platform/storage/files';
import { isWebAddress } from '../../model/attachment';

/** The picker makes a copy for the app, which nothing else would delete. */
export async function dropPicked(picked: { url: string }[]): Promise<void> {
  const copies = picked.filter(({ url }) => !isWebAddress(url));
  // One that stays lies in the cache, which the system empties in the end.
  await Promise.allSettled(copies.map(async ({ url }) => fileAt(url).delete()));
}
