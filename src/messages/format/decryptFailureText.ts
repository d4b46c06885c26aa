/*
 * Turns whatever decryption threw into a phrase for the user, trying the specific reasons first
 * and ending with a general text.
 */
import {
  DuplicateMessageError,
  isSessionBroken,
  NotAddressedToDeviceError,
  OwnMessageUnavailableError,
  UntrustedIdentityError,
} from '@/core/crypto/decryptionErrors';
import type { Phrase } from '@/i18n/phrases';

/** The text shown instead of a message that this device could not decrypt. */
export function decryptFailureText(error: unknown): Phrase {
  if (error instanceof OwnMessageUnavailableError)
    return 'Sent from this device before it was reset; no copy is kept here.';
  if (error instanceof NotAddressedToDeviceError)
    return 'This message was sent before this device was linked.';
  // Asked through a function instead of one class; a `SessionNotFoundError` is among the errors
  // that it accepts.
  if (isSessionBroken(error))
    return "This message couldn't be decrypted: the secure session was out of sync and has been reset. Ask the sender to send it again.";
  if (error instanceof UntrustedIdentityError)
    return "This message couldn't be decrypted: the sender's security key doesn't match.";
  if (error instanceof DuplicateMessageError)
    return "This message couldn't be decrypted again on this device.";
  // Also reached by thrown values that are no errors at all, such as a string, since `error` may
  // be anything.
  return "This message couldn't be decrypted.";
}
