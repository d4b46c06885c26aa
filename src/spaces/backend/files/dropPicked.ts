import { fileAt } from '@/platform/storage/files';
import { isWebAddress } from '../../model/attachment';
import type { SpaceAttachment } from '../../model/message';

/** The picker makes a copy for the app, which nothing else would delete. */
export async function dropPicked(attachments: SpaceAttachment[]): Promise<void> {
  const copies = attachments.filter(({ url }) => !isWebAddress(url));
  // One that stays lies in the cache, which the system empties in the end.
  await Promise.allSettled(copies.map(async ({ url }) => fileAt(url).delete()));
}
