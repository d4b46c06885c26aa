/*
 * Derives the key for a device transfer and seals the data with it, chunk by chunk. The two
 * devices pass deriveTransferKey the same transfer id, secret and public keys, but each its own
 * secret key and the other's public key, and so reach the same result. encryptChunk and
 * decryptChunk then tie every chunk to its place through associatedData. The claim key comes from
 * the same kind of secret by a separate hash.
 */
import { concat, KEY_LEN, unb64, utf8, wipe } from '@/core/crypto/bytes';
import { DecryptionError } from '@/core/crypto/decryptionErrors';
import { LINK_CLAIM_LABEL, TRANSFER_LABEL } from '@/core/crypto/labels';
import type { Sodium } from '@/platform/crypto/sodium';

export const TRANSFER_CHUNK_BYTES = 192 * 1024;
export const MAX_TRANSFER_CHUNKS = 1024;
/**
 * 1024 chunks of 196,608 bytes make 201,326,592 bytes (192 MiB), counted before encryption and
 * base64 add to the size.
 */
export const MAX_TRANSFER_BYTES = MAX_TRANSFER_CHUNKS * TRANSFER_CHUNK_BYTES;
const NONCE_BYTES = 24;

/** An X25519 key pair in base64url, made for a single link or transfer. */
export interface EphemeralKeyPair {
  publicKey: string;
  secretKey: string;
}

interface TransferKeyInput {
  transferId: string;
  /**
   * The secret from the code. The server never sees it, so it cannot replace the public keys with
   * its own.
   */
  secret: string;
  receiverPublicKey: string;
  senderPublicKey: string;
  mySecretKey: string;
  theirPublicKey: string;
}

/** The position of a chunk. The chunk can be decrypted only there. */
interface ChunkPlace {
  transferId: string;
  index: number;
  count: number;
}

export function generateEphemeralKeyPair(sodium: Sodium): EphemeralKeyPair {
  const { publicKey, privateKey } = sodium.crypto_box_keypair();
  const pair = { publicKey: sodium.to_base64(publicKey), secretKey: sodium.to_base64(privateKey) };
  wipe(privateKey);
  return pair;
}

export const generateQrSecret = (sodium: Sodium): string =>
  sodium.to_base64(sodium.randombytes_buf(KEY_LEN));

/** Proves to the server that this device created the link, without revealing the secret. */
export const deriveClaimKey = (sodium: Sodium, secret: string): string =>
  sodium.to_hex(
    sodium.crypto_generichash(KEY_LEN, LINK_CLAIM_LABEL, unb64(sodium, secret, KEY_LEN)),
  );

/**
 * Hashes the hex text of the claim key, not the 32 bytes it stands for. Whoever compares the
 * result must hash the same lowercase text.
 */
export const claimKeyHash = (sodium: Sodium, claimKey: string): string =>
  sodium.to_hex(sodium.crypto_hash_sha256(claimKey));

export function deriveTransferKey(sodium: Sodium, keys: TransferKeyInput): Uint8Array {
  const shared = sharedSecret(sodium, keys);
  // The receiver's key comes first on both devices, whichever of them is running this. Ordering by
  // own and other key would give two different results. The id is lowercased so that its spelling
  // cannot change the key.
  const input = concat(
    utf8(`${TRANSFER_LABEL}|${keys.transferId.toLowerCase()}|`),
    unb64(sodium, keys.receiverPublicKey, KEY_LEN),
    unb64(sodium, keys.senderPublicKey, KEY_LEN),
    shared,
  );
  const key = sodium.crypto_generichash(KEY_LEN, input, unb64(sodium, keys.secret, KEY_LEN));
  wipe(shared, input);
  return key;
}

export function countChunks(bytes: number): number {
  // Empty input still takes one chunk. 196,608 bytes also fit in one, and 196,609 need two.
  const count = Math.max(1, Math.ceil(bytes / TRANSFER_CHUNK_BYTES));
  if (count <= MAX_TRANSFER_CHUNKS) return count;
  throw new Error('This chat history is too large to transfer in one go.');
}

export function encryptChunk(
  sodium: Sodium,
  key: Uint8Array,
  place: ChunkPlace,
  bytes: Uint8Array,
): string {
  const data = associatedData(place);
  const nonce = sodium.randombytes_buf(NONCE_BYTES);
  const sealed = sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(bytes, data, null, nonce, key);
  // The nonce travels in front of the sealed bytes, and decryptChunk cuts at the same 24 bytes.
  return sodium.to_base64(concat(nonce, sealed));
}

export function decryptChunk(
  sodium: Sodium,
  key: Uint8Array,
  place: ChunkPlace,
  text: string,
): Uint8Array {
  // Stays outside the try, so that an impossible place is reported as such and not as a failed
  // decryption.
  const data = associatedData(place);
  try {
    const bytes = sodium.from_base64(text);
    const [nonce, sealed] = [bytes.subarray(0, NONCE_BYTES), bytes.subarray(NONCE_BYTES)];
    return sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(null, sealed, data, nonce, key);
  } catch {
    throw new DecryptionError(
      'Transfer chunk failed authentication (tampered, reordered or wrong key)',
    );
  }
}

/** libsodium rejects public keys that would make the shared secret all zeros. */
function sharedSecret(sodium: Sodium, { mySecretKey, theirPublicKey }: TransferKeyInput) {
  const mine = unb64(sodium, mySecretKey, KEY_LEN);
  try {
    return sodium.crypto_scalarmult(mine, unb64(sodium, theirPublicKey, KEY_LEN));
  } catch {
    throw new DecryptionError('Invalid transfer public key');
  } finally {
    // Runs after success and failure alike, so the decoded secret key does not outlive the call.
    wipe(mine);
  }
}

function associatedData({ transferId, index, count }: ChunkPlace): string {
  if (!Number.isInteger(count) || count < 1 || count > MAX_TRANSFER_CHUNKS)
    throw new Error('Invalid chunk count');
  if (!Number.isInteger(index) || index < 0 || index >= count)
    throw new Error('Invalid chunk index');
  // The count is bound as well: chunk 0 of 3 does not decrypt as chunk 0 of 4.
  return `${TRANSFER_LABEL}|${transferId.toLowerCase()}|${index}|${count}`;
}
