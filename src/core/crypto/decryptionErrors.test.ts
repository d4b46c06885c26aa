/*
 * Checks how the error classes are told apart, since callers act on the class and not on the text.
 */
import { expect, test } from 'vitest';
import {
  DecryptionError,
  DuplicateMessageError,
  isSessionBroken,
  NotAddressedToDeviceError,
  OwnMessageUnavailableError,
  PreKeyNotFoundError,
  SessionMismatchError,
  SessionNotFoundError,
  TooManySkippedMessagesError,
  UntrustedIdentityError,
} from './decryptionErrors';

test('only a missing session or prekey, or one that is out of step, needs a new session', () => {
  const broken = [
    new SessionNotFoundError(),
    new SessionMismatchError(),
    new PreKeyNotFoundError('one-time prekey 7'),
    new TooManySkippedMessagesError(),
  ];
  // The plain `DecryptionError` and two of its subclasses are here because sharing the base class
  // with the broken ones must not be enough.
  const others = [
    new DecryptionError(),
    new DuplicateMessageError(),
    new UntrustedIdentityError(),
    new NotAddressedToDeviceError(),
    new Error(),
  ];
  // `filter` keeps the order, so the result equals `broken` only if each of the first four passes
  // and none of the others does.
  expect([...broken, ...others].filter(isSessionBroken)).toEqual(broken);
});

test('an own message without a local copy is not reported as a decryption failure', () => {
  const error = new OwnMessageUnavailableError();
  expect(error).toBeInstanceOf(NotAddressedToDeviceError);
  expect(error).not.toBeInstanceOf(DecryptionError);
  // The text begins with the subclass's own `name`; without its override it would begin with that
  // of the parent class.
  expect(String(error)).toBe(
    'OwnMessageUnavailableError: Sent from this device; the local copy is no longer stored',
  );
});
