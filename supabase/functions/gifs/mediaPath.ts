const DAY_MS = 24 * 3600_000;
const MAX_LENGTH = 2100;

/** Hosts on which the providers store their media. */
const HOSTS = /^(static\.klipy\.com|(c|media\d*)\.tenor\.com|(i|media\d*)\.giphy\.com)$/;

/**
 * Returns the path under which this function serves a provider's file to everybody who has the
 * path. It is valid for one to two days. During one day it stays the same, so that devices can
 * cache the file. Returns an empty string for an address that is not a provider's.
 */
export async function toMediaPath(
  address: string,
  secret: string,
  now = Date.now(),
): Promise<string> {
  const url = mediaAddress(address);
  if (!url) return '';
  const media = base64url(url);
  const lastDay = Math.floor(now / DAY_MS) + 1;
  const signature = await crypto.subtle.sign('HMAC', await keyOf(secret), signed(media, lastDay));
  const proof = base64url(String.fromCharCode(...new Uint8Array(signature)));
  return `/functions/v1/gifs?m=${media}&d=${lastDay}&s=${proof}`;
}

/**
 * Returns the address of the file that such a path stands for, or null if the path is forged or
 * expired.
 */
export async function openMediaPath(
  query: URLSearchParams,
  secret: string,
  now = Date.now(),
): Promise<string | null> {
  const [media, lastDay, proof] = ['m', 'd', 's'].map((name) => query.get(name) ?? '');
  if (!media || !proof || !(Number(lastDay) >= Math.floor(now / DAY_MS))) return null;
  try {
    const isOurs = await crypto.subtle.verify(
      'HMAC',
      await keyOf(secret),
      Uint8Array.from(fromBase64url(proof), (character) => character.charCodeAt(0)),
      signed(media, Number(lastDay)),
    );
    return isOurs ? mediaAddress(fromBase64url(media)) : null;
  } catch {
    return null; // Not base64.
  }
}

function mediaAddress(address: string): string | null {
  const url = URL.parse(address);
  const isPlain = url?.protocol === 'https:' && !url.username && !url.password && !url.port;
  return isPlain && HOSTS.test(url.hostname) && url.href.length <= MAX_LENGTH ? url.href : null;
}

const signed = (media: string, lastDay: number) =>
  new TextEncoder().encode(`gif media ${lastDay} ${media}`);

const keyOf = (secret: string) =>
  crypto.subtle.importKey(
    'raw',
    new TextEncoder().encode(secret),
    { name: 'HMAC', hash: 'SHA-256' },
    false,
    ['sign', 'verify'],
  );

const base64url = (bytes: string) =>
  btoa(bytes).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
const fromBase64url = (text: string) => atob(text.replaceAll('-', '+').replaceAll('_', '/'));
