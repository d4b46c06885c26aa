import { fileAt } from '@/platform/storage/files';
import { isWebAddress } from '../../model/attachment';

/** Deletes the copies that the file picker made for the app. Nothing else would delete them. */
export async function dropPicked(picked: { url: string }[]): Promise<void> {
  const copies = picked.filter(({ url }) => !isWebAddress(url));
  // Ignore errors, because the copies are in the cache, which the system empties eventually.
  await Promise.allSettled(copies.map(async ({ url }) => fileAt(url).delete()));
}
