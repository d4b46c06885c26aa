/*
 * Seals outgoing messages and opens incoming signals for one device in one call. Both directions
 * first look the other device up through `resolveDevice`, so the public key comes from there and
 * not from the signal, and then borrow the secret key for one piece of work through
 * `withSecretKey`. The counter of sealed signals and the set of opened ones live in the closure,
 * so one codec has to serve a whole stay: a second one with the same `sessionId` would count from
 * 1 again and its signals would be dropped as repeats.
 */
import type { Sodium } from '@/platform/crypto/sodium';
import {
  isSealedSignal,
  openSignal,
  type SealedSignal,
  SignalAuthError,
  type SignalMessage,
  type SignalType,
  sealSignal,
} from './sealedSignal';

/** A device with the public key that the key directory has confirmed. */
export interface CallPeerDevice {
  deviceId: string;
  userId: string;
  publicKey: string;
}

export interface OpenedSignal {
  from: CallPeerDevice;
  message: SignalMessage;
}

export interface SignalCodec {
  seal(toDeviceId: string, type: SignalType, data: unknown): Promise<SealedSignal>;
  /** Returns null for signals to other devices, and for signals that were already opened. */
  open(payload: unknown): Promise<OpenedSignal | null>;
}

interface CodecOptions {
  callId: string;
  myDeviceId: string;
  sessionId: string;
  withSecretKey<T>(work: (sodium: Sodium, secretKey: string) => T): Promise<T>;
  /** Returns null if the device is unknown or logged out. */
  resolveDevice(deviceId: string): Promise<CallPeerDevice | null>;
}

/** Encrypts and decrypts the signals of one device in one call. */
export function createSignalCodec(options: CodecOptions): SignalCodec {
  const { callId, myDeviceId, sessionId, withSecretKey, resolveDevice } = options;
  const seen = new Set<string>();
  let sealed = 0;

  return {
    async seal(toDeviceId, type, data) {
      const recipient = await resolveDevice(toDeviceId);
      if (!recipient) throw new SignalAuthError('Unknown recipient device');
      const route = { callId, fromDeviceId: myDeviceId, toDeviceId };
      // The number is taken after the recipient is resolved, so an unknown recipient uses none up;
      // the first signal carries 1.
      const message = { sid: sessionId, seq: ++sealed, type, data };
      return withSecretKey((sodium, secretKey) =>
        sealSignal(sodium, route, message, secretKey, recipient.publicKey),
      );
    },

    async open(payload) {
      if (!isSealedSignal(payload)) throw new SignalAuthError('Malformed signal');
      // Everybody on the topic receives every signal, so one for another device is normal and no
      // error.
      if (payload.to !== myDeviceId) return null;
      if (payload.call !== callId) throw new SignalAuthError('Signal belongs to another call');
      if (payload.from === myDeviceId)
        throw new SignalAuthError('Signal claims to come from this device');
      const from = await resolveDevice(payload.from);
      if (!from) throw new SignalAuthError('Signal from an unknown or revoked device');

      const sender = { senderDeviceId: from.deviceId, senderPublicKey: from.publicKey };
      const message = await withSecretKey((sodium, secretKey) =>
        openSignal(sodium, payload, { callId, myDeviceId, ...sender }, secretKey),
      );
      // Noted only after the box has opened, so a forged signal cannot use up the number of a
      // genuine one. No await lies between the check and the add, so two parallel calls with the
      // same signal cannot both succeed.
      const key = [from.deviceId, message.sid, message.seq].join('|');
      if (seen.has(key)) return null;
      seen.add(key);
      return { from, message };
    },
  };
}
