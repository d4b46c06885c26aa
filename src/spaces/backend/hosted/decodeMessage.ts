/*
 * Turns a message from the server into the one that the store keeps. Plain content is taken over,
 * sealed content is opened with the space key, and in both cases the attachment addresses are then
 * made reachable.
 */
import { tx } from '@/i18n/phrases';
import { attachmentsOf } from '../../model/attachment';
import type { SpaceMessage } from '../../model/message';
import { unpackBody } from './keys/sealedFormats';
import { spaceCrypto } from './keys/spaceCrypto';
import { reachableUrl } from './uploadObject';
import type { WireMessage } from './wire';

export async function decodeMessage(wire: WireMessage): Promise<SpaceMessage> {
  const message = await openMessage(wire);
  const attachments = message.attachments.map((file) => ({ ...file, url: reachableUrl(file.url) }));
  return { ...message, attachments };
}

/** Decrypts a message if necessary. One that can't be decrypted is marked as locked. */
async function openMessage(wire: WireMessage): Promise<SpaceMessage> {
  // Names the fields that must not reach the result as they are. `formerMembers` is dropped
  // altogether.
  const { ciphertext, keyVersion, content, attachments, formerMembers, ...fields } = wire;
  if (!ciphertext)
    return { ...fields, content: content ?? '', attachments: attachmentsOf(attachments) };

  // A message without a key version counts as version 1. A null body means that it couldn't be
  // opened.
  const body = await spaceCrypto.open(wire.spaceId, keyVersion ?? 1, ciphertext);
  if (body !== null) return { ...fields, ...unpackBody(body), encrypted: true };
  // A retired key gets a final notice, any other a hopeful one.
  const notice = tx(
    spaceCrypto.isRetired(wire.spaceId, keyVersion ?? 1)
      ? 'Locked. This message was sealed with an earlier Space key, which this device doesn’t have.'
      : 'Locked for now. This message unlocks once another member shares the Space key with your device.',
  );
  return { ...fields, content: `🔒 *${notice}*`, attachments: [], encrypted: true, locked: true };
}
