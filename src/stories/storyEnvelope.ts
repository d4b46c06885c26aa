import { DecryptionError } from '@/core/crypto/decryptionErrors';
import {
  type MessageContext,
  type MessageEnvelope,
  parseAnyEnvelope,
  serializeEnvelope,
} from '@/core/crypto/messageEnvelope';
import { isObject } from '@/messages/format/untrusted';

/** The encrypted keys of a story, by device id. */
export type KeySlots = Record<string, string>;

/**
 * A story is encrypted like a message, but stored in parts, so that nobody downloads the key slots
 * of other people.
 */
export interface SplitEnvelope {
  /** The encrypted body, with the key slots of the author's own devices. */
  storyCiphertext: string;
  /** The key slots of all other people, by user id. */
  recipientSlots: Record<string, KeySlots>;
}

/**
 * Binds the body and its key slots to one story of one author, so that they can't be reused for
 * another.
 */
export const storyContext = (
  authorUserId: string,
  storyId: string,
  senderDeviceId: string,
): MessageContext => ({
  conversationId: `story:${authorUserId}`,
  messageId: storyId,
  senderDeviceId,
});

export function splitStoryEnvelope(
  envelope: MessageEnvelope,
  devices: { deviceId: string; userId: string }[],
  authorUserId: string,
): SplitEnvelope {
  const slotsByUser: Record<string, KeySlots> = {};
  for (const { deviceId, userId } of devices) {
    const slot = envelope.k[deviceId];
    if (typeof slot === 'string')
      slotsByUser[userId] = { ...slotsByUser[userId], [deviceId]: slot };
  }
  const { [authorUserId]: k = {}, ...recipientSlots } = slotsByUser;
  return { storyCiphertext: serializeEnvelope({ ...envelope, k }), recipientSlots };
}

/** The author's devices need no `keySlots`, because theirs are in `storyCiphertext`. */
export function assembleStoryEnvelope(
  storyCiphertext: string,
  keySlots?: unknown,
): MessageEnvelope {
  const envelope = parseAnyEnvelope(storyCiphertext);
  if (keySlots === undefined) return envelope;
  if (!isObject(keySlots)) throw new DecryptionError('Malformed key slots');
  const slots = Object.entries(keySlots).filter(([, slot]) => typeof slot === 'string');
  return { ...envelope, k: Object.fromEntries(slots) };
}
