import type { Sodium } from '@/platform/crypto/sodium';
import { concat, KEY_LEN, lp, unb64, utf8, wipe } from './bytes';
import { DecryptionError, InvalidBundleError } from './decryptionErrors';
import { hkdfSha512 } from './hkdf';
import type { KeyPair } from './identityKeys';
import { X3DH_INFO } from './labels';
import {
  type OneTimePreKeyRecord,
  type PinnedKeys,
  type PreKeyBundle,
  type SignedPreKeyRecord,
  verifyBundle,
} from './preKeys';

/** The initiator sends this with each message until the responder has answered. */
export interface X3dhHeader {
  /** Identity key of the initiator. */
  ik: string;
  /** Ephemeral key of the initiator, made for this session. */
  ek: string;
  /** Id of the responder's signed prekey. */
  s: number;
  /** Id of the responder's one-time prekey, if there was one. */
  o?: number;
}

export interface LocalDevice {
  deviceId: string;
  identity: KeyPair;
}

export interface Agreement {
  /** The shared secret. The caller wipes it after starting the session. */
  sk: Uint8Array;
  /** Names both devices and their keys. Each message of the session is bound to it. */
  ad: Uint8Array;
}

/**
 * X3DH lets a device start a session while the other device is offline. It combines this device's
 * keys with the keys that the other device has published.
 */
export function x3dhInitiate(
  sodium: Sodium,
  local: LocalDevice,
  bundle: PreKeyBundle,
  pinned: PinnedKeys,
): Agreement & { header: X3dhHeader } {
  verifyBundle(sodium, bundle, pinned);

  const ad = x3dhAssociatedData(
    sodium,
    local.identity.pub,
    bundle.identityKey,
    local.deviceId,
    bundle.deviceId,
  );
  const identityKey = unb64(sodium, bundle.identityKey, KEY_LEN);
  const signedPreKey = unb64(sodium, bundle.signedPreKey, KEY_LEN);
  const identitySecret = unb64(sodium, local.identity.priv, KEY_LEN);
  const ephemeral = sodium.crypto_box_keypair();
  const exchanges: Exchange[] = [
    [identitySecret, signedPreKey],
    [ephemeral.privateKey, identityKey],
    [ephemeral.privateKey, signedPreKey],
  ];
  const header: X3dhHeader = {
    ik: local.identity.pub,
    ek: sodium.to_base64(ephemeral.publicKey),
    s: bundle.signedPreKeyId,
  };
  if (bundle.oneTimePreKey !== null && bundle.oneTimePreKeyId !== null) {
    exchanges.push([ephemeral.privateKey, unb64(sodium, bundle.oneTimePreKey, KEY_LEN)]);
    header.o = bundle.oneTimePreKeyId;
  }

  try {
    return { sk: deriveSecret(sodium, exchanges), ad, header };
  } catch {
    throw new InvalidBundleError('bundle contains an invalid public key');
  } finally {
    wipeSecrets(exchanges);
  }
}

/** The caller must have checked that `header.ik` is the key it trusts for the remote device. */
export function x3dhRespond(
  sodium: Sodium,
  local: LocalDevice,
  remoteDeviceId: string,
  header: X3dhHeader,
  signedPreKey: SignedPreKeyRecord,
  oneTimePreKey: OneTimePreKeyRecord | null,
): Agreement {
  const identityKey = unb64(sodium, header.ik, KEY_LEN);
  const ephemeralKey = unb64(sodium, header.ek, KEY_LEN);
  // X25519 ignores the highest bit, so a key with that bit set would start the same session under
  // another name.
  if ((ephemeralKey[KEY_LEN - 1] ?? 0) > 127) throw new DecryptionError('Malformed key material');
  const exchanges: Exchange[] = [];
  try {
    exchanges.push([unb64(sodium, signedPreKey.priv, KEY_LEN), identityKey]);
    exchanges.push([unb64(sodium, local.identity.priv, KEY_LEN), ephemeralKey]);
    exchanges.push([unb64(sodium, signedPreKey.priv, KEY_LEN), ephemeralKey]);
    if (oneTimePreKey) exchanges.push([unb64(sodium, oneTimePreKey.priv, KEY_LEN), ephemeralKey]);
    return {
      sk: deriveSecret(sodium, exchanges),
      ad: x3dhAssociatedData(sodium, header.ik, local.identity.pub, remoteDeviceId, local.deviceId),
    };
  } finally {
    wipeSecrets(exchanges);
  }
}

export function x3dhAssociatedData(
  sodium: Sodium,
  initiatorKey: string,
  responderKey: string,
  initiatorDeviceId: string,
  responderDeviceId: string,
): Uint8Array {
  return concat(
    unb64(sodium, initiatorKey, KEY_LEN),
    unb64(sodium, responderKey, KEY_LEN),
    lp(utf8(initiatorDeviceId)),
    lp(utf8(responderDeviceId)),
  );
}

/** This device's secret key and the other device's public key. */
type Exchange = [secret: Uint8Array, publicKey: Uint8Array];

/** X3DH puts 32 bytes of 0xff before the secrets, because no X25519 key begins like that. */
function deriveSecret(sodium: Sodium, exchanges: Exchange[]): Uint8Array {
  const input = new Uint8Array(KEY_LEN * (1 + exchanges.length)).fill(0xff, 0, KEY_LEN);
  try {
    exchanges.forEach(([secret, publicKey], i) => {
      const shared = sodium.crypto_scalarmult(secret, publicKey);
      input.set(shared, KEY_LEN * (1 + i));
      wipe(shared);
    });
    return hkdfSha512(sodium, null, input, utf8(X3DH_INFO), KEY_LEN);
  } finally {
    wipe(input);
  }
}

function wipeSecrets(exchanges: Exchange[]): void {
  wipe(...exchanges.map(([secret]) => secret));
}
