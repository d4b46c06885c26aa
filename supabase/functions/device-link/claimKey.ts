/**
 * Encrypts a link's sign-in token with the new device's claim key. The server stores only a hash of
 * that key, so it can decrypt the token only during a poll, which contains the key.
 */

const NONCE_BYTES = 12;

export const sha256 = async (text: string): Promise<string> =>
  toHex(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)));

export async function sealToken(claimKey: string, token: string): Promise<string> {
  const iv = crypto.getRandomValues(new Uint8Array(NONCE_BYTES));
  const plain = new TextEncoder().encode(token);
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await keyOf(claimKey), plain);
  return toHex(iv.buffer) + toHex(sealed);
}

export async function openToken(claimKey: string, text: string): Promise<string> {
  const bytes = fromHex(text);
  const [iv, sealed] = [bytes.slice(0, NONCE_BYTES), bytes.slice(NONCE_BYTES)];
  const plain = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, await keyOf(claimKey), sealed);
  return new TextDecoder().decode(plain);
}

const keyOf = (claimKey: string) =>
  crypto.subtle.importKey('raw', fromHex(claimKey), 'AES-GCM', false, ['encrypt', 'decrypt']);

const toHex = (bytes: ArrayBuffer) =>
  Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0')).join('');

const fromHex = (text: string) =>
  Uint8Array.from(text.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
