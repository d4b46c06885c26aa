import type { Sodium } from '@/platform/sodium';
import { KEY_LEN } from './bytes';
import { DecryptionError } from './decryptionErrors';
import { ENVELOPE_V3_LABEL } from './labels';
import {
  bindingOf,
  contextText,
  type MessageContext,
  type MessageEnvelope,
  openBody,
  sealBody,
} from './messageEnvelope';

/**
 * The envelope of chat messages: the content key reaches each device through the session with it,
 * in a key slot.
 */
export const associatedDataV3 = (context: MessageContext): string =>
  contextText(ENVELOPE_V3_LABEL, context);

export const slotBinding = (sodium: Sodium, context: MessageContext): Uint8Array =>
  bindingOf(sodium, associatedDataV3(context));

/** The caller wipes the content key. */
export const encryptBody = (sodium: Sodium, plaintext: string, context: MessageContext) =>
  sealBody(sodium, plaintext, associatedDataV3(context));

export function decryptBody(
  sodium: Sodium,
  envelope: MessageEnvelope,
  context: MessageContext,
  contentKey: Uint8Array,
): string {
  if (contentKey.length !== KEY_LEN) throw new DecryptionError('Malformed content key');
  return openBody(sodium, envelope, associatedDataV3(context), contentKey);
}
