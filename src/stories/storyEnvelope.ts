import { DecryptionError } from '@/core/crypto/decryptionErrors';
import {
  type MessageContext,
  type MessageEnvelope,
  parseAnyEnvelope,
  serializeEnvelope,
} from '@/core/crypto/messageEnvelope';
import { isObject } from '@/messages/format/untrusted';

/** By device id. */
export type KeySlots = Record<string, string>;

/** A story is sealed as a message is, and stored in pieces: nobody downloads the others' slots. */
export interface SplitEnvelope {
  /** The body, with the slots of the author's own devices. */
  storyCiphertext: string;
  /** By user id. */
  recipientSlots: Record<string, KeySlots>;
}

/** Neither a slot nor a body fits another story or another author. */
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

/** The author's devices need no `keySlots`. */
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
