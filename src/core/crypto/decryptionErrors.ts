/** Callers distinguish these errors by class, never by text. */
export class DecryptionError extends Error {
  override name = 'DecryptionError';

  constructor(message = 'Decryption failed - message may have been tampered with') {
    super(message);
  }
}

export class NotAddressedToDeviceError extends Error {
  override name = 'NotAddressedToDeviceError';

  constructor(message = 'Message was not encrypted for this device') {
    super(message);
  }
}

export class OwnMessageUnavailableError extends NotAddressedToDeviceError {
  override name = 'OwnMessageUnavailableError';

  constructor() {
    super('Sent from this device; the local copy is no longer stored');
  }
}

export class SessionNotFoundError extends DecryptionError {
  override name = 'SessionNotFoundError';

  constructor() {
    super('No secure session with the sender device');
  }
}

export class SessionMismatchError extends DecryptionError {
  override name = 'SessionMismatchError';

  constructor() {
    super('Secure session with the sender device is out of sync');
  }
}

export class PreKeyNotFoundError extends DecryptionError {
  override name = 'PreKeyNotFoundError';

  /** @param preKey "signed prekey 7" or "one-time prekey 7" */
  constructor(preKey: string) {
    super(`Prekey not available: ${preKey}`);
  }
}

export class DuplicateMessageError extends DecryptionError {
  override name = 'DuplicateMessageError';

  constructor() {
    super('Message was already received');
  }
}

export class TooManySkippedMessagesError extends DecryptionError {
  override name = 'TooManySkippedMessagesError';

  constructor() {
    super('Too many skipped messages');
  }
}

export class UntrustedIdentityError extends DecryptionError {
  override name = 'UntrustedIdentityError';

  constructor() {
    super('Sender identity key does not match the pinned key');
  }
}

/** Another device has published keys that fail their checks. It gets no messages. */
export class InvalidBundleError extends Error {
  override name = 'InvalidBundleError';

  constructor(reason: string) {
    super(`Invalid prekey bundle: ${reason}`);
  }
}

/** Not a failure. The message was meant for the session engine, and is never shown. */
export class ControlMessageHandled extends Error {
  override name = 'ControlMessageHandled';
  readonly control: string;

  constructor(control: string) {
    super(`Session control message (${control}) handled`);
    this.control = control;
  }
}

export class NoReachableDevicesError extends Error {
  override name = 'NoReachableDevicesError';

  constructor() {
    super(
      "The recipient's devices haven't published encryption keys yet (they may need to update Halu).",
    );
  }
}

/** Whether only a new session can solve this error. */
export function isSessionBroken(error: unknown): boolean {
  return (
    error instanceof SessionNotFoundError ||
    error instanceof SessionMismatchError ||
    error instanceof PreKeyNotFoundError ||
    // Messages are read in order, so the skipped ones won't arrive any more.
    error instanceof TooManySkippedMessagesError
  );
}
