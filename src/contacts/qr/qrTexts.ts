/*
 * Writes and reads the texts behind QR codes and profile links. Link and transfer codes carry an
 * id and two keys, separated by colons; profile codes carry a username and perhaps a fingerprint.
 * Builders throw on invalid parts, whereas the parser returns null, because it gets whatever was
 * scanned or pasted. Both sides check against the same patterns and put ids and usernames in lower
 * case.
 */
import { UUID_RE } from '@/core/uuid';

/** The secret and the showing device's ephemeral public key: 32 bytes each, unpadded base64url. */
interface Keys {
  secret: string;
  publicKey: string;
}

export type QrPayload =
  | ({ kind: 'link'; linkId: string } & Keys)
  | ({ kind: 'transfer'; transferId: string } & Keys)
  | { kind: 'profile'; username: string; fingerprint?: string };

export const USERNAME_RE = /^[a-z0-9_]{3,30}$/;
export const FINGERPRINT_RE = /^\d{30}$/;
/**
 * 32 bytes are 256 bits. At 6 bits per character they need 43 characters without padding.
 */
export const KEY32_B64_RE = /^[A-Za-z0-9_-]{43}$/;

const LINK_PREFIX = 'halu-link:';
const TRANSFER_PREFIX = 'halu-transfer:';
const MAX_LENGTH = 512;
/**
 * There is no anchor at the end, so anything from a second question mark on is ignored. The path
 * has no leading slash here, but it has one in a web link.
 */
const APP_LINK = /^halu:\/\/([^?]*)(?:\?([^?]*))?/i;
/** Accepts any host, because the code may come from a Halu with another web address. */
const WEB_LINK = /^https:\/\/[a-z0-9.-]+(?::\d+)?(\/[^?#]*)(?:\?([^#]*))?(?:#.*)?$/i;
const HANDLE = /^@(\w{3,30})$/;

export const buildLinkQr = ({ linkId, ...keys }: { linkId: string } & Keys): string =>
  LINK_PREFIX + writeTriple(linkId, keys);

export const buildTransferQr = ({ transferId, ...keys }: { transferId: string } & Keys): string =>
  TRANSFER_PREFIX + writeTriple(transferId, keys);

export function buildProfileQr(username: string, fingerprint?: string | null): string {
  const link = `halu://u/${checkedUsername(username)}`;
  // Null, undefined and the empty text all give a link without a fingerprint.
  if (!fingerprint) return link;
  if (!FINGERPRINT_RE.test(fingerprint)) throw new Error('Invalid fingerprint');
  return `${link}?fp=${fingerprint}`;
}

export const buildProfileWebLink = (webBase: string, username: string): string =>
  `${webBase.replace(/\/+$/, '')}/u/${checkedUsername(username)}`;

/** Reads a scanned or pasted text. Returns null if it is not a Halu code. */
export function parseQrPayload(scanned: string | null | undefined): QrPayload | null {
  const text = scanned?.trim() ?? '';
  if (text.length > MAX_LENGTH) return null;
  if (text.startsWith(LINK_PREFIX)) {
    const triple = parseTriple(text.slice(LINK_PREFIX.length));
    return triple && { kind: 'link', linkId: triple.id, ...triple.keys };
  }
  if (text.startsWith(TRANSFER_PREFIX)) {
    const triple = parseTriple(text.slice(TRANSFER_PREFIX.length));
    return triple && { kind: 'transfer', transferId: triple.id, ...triple.keys };
  }
  // If neither form matches, `path` stays undefined and the text is tried as a handle. A link with
  // a wrong path ends in null instead.
  const [, path, query = ''] = APP_LINK.exec(text) ?? WEB_LINK.exec(text) ?? [];
  if (path !== undefined) return parseProfilePath(path, query);
  const handle = HANDLE.exec(text)?.[1];
  return handle ? { kind: 'profile', username: handle.toLowerCase() } : null;
}

function writeTriple(id: string, { secret, publicKey }: Keys): string {
  if (!UUID_RE.test(id)) throw new Error('Invalid id');
  if (!KEY32_B64_RE.test(secret)) throw new Error('Invalid secret');
  if (!KEY32_B64_RE.test(publicKey)) throw new Error('Invalid public key');
  return `${id.toLowerCase()}:${secret}:${publicKey}`;
}

function checkedUsername(given: string): string {
  const username = given.trim().toLowerCase();
  if (!USERNAME_RE.test(username)) throw new Error('Invalid username');
  return username;
}

/**
 * Collects surplus parts in `more`, so that a fourth part makes the text invalid instead of being
 * dropped.
 */
function parseTriple(text: string): { id: string; keys: Keys } | null {
  const [id = '', secret = '', publicKey = '', ...more] = text.split(':');
  if (more.length > 0 || !UUID_RE.test(id)) return null;
  if (!KEY32_B64_RE.test(secret) || !KEY32_B64_RE.test(publicKey)) return null;
  // The two must differ, because the server sees the public key and must not learn the secret.
  if (secret === publicKey) return null;
  return { id: id.toLowerCase(), keys: { secret, publicKey } };
}

function parseProfilePath(path: string, query: string): QrPayload | null {
  const segment = /^\/?u\/([^/?#]+)\/?$/.exec(path)?.[1] ?? '';
  // Decoding comes before the check, so `asha%5Fk` passes as `asha_k`, while an encoded slash is
  // still refused.
  const username = percentDecoded(segment).toLowerCase();
  if (!USERNAME_RE.test(username)) return null;
  const fingerprint = /(?:^|&)fp=([^&]*)/.exec(query)?.[1];
  if (fingerprint === undefined) return { kind: 'profile', username };
  // A fingerprint that is present but malformed or empty invalidates the whole code. Otherwise the
  // code would pass as one that never had a fingerprint.
  return FINGERPRINT_RE.test(fingerprint) ? { kind: 'profile', username, fingerprint } : null;
}

function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    // A broken escape sequence. The empty text is no valid username.
    return '';
  }
}
