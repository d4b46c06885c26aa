const DAY_MS = 24 * 3600_000;
const MAX_LENGTH = 2100;

/** Where the providers keep their media. */
const HOSTS = /^(static\.klipy\.com|(c|media\d*)\.tenor\.com|(i|media\d*)\.giphy\.com)$/;

/**
 * The path under which this function serves a file of a provider to everybody who has the path,
 * for a day or two. Within one day it stays the same, so that devices can keep what they have
 * loaded. Empty for any other address.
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

/** The address behind such a path, if we have made it and it is still good. */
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
