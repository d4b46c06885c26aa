import { findCaller, type Settings } from '../_shared/backend.ts';

/**
 * Longer than the app's cache and a call, because a call that reconnects uses the same credentials.
 */
const TTL_SECONDS = 86_400;

/**
 * Returns credentials for the call relays, which know the same secret, to people who are signed in.
 * They are valid for one to two days. The username stays the same for a day, so that somebody who
 * requests many credentials still gets only one user's share of the relays.
 */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const userId = await findCaller(request, settings);
  if (userId instanceof Response) return userId;

  const { TURN_SECRET, TURN_URLS } = settings;
  if (!TURN_SECRET || !TURN_URLS) return Response.json({ iceServers: [], ttl: TTL_SECONDS });

  const urls = TURN_URLS.split(',').map((url) => url.trim());
  const day = Math.floor(Date.now() / 1000 / TTL_SECONDS);
  const username = `${(day + 2) * TTL_SECONDS}:${userId}`;
  const credential = await sign(username, TURN_SECRET);
  return Response.json({ iceServers: [{ urls, username, credential }], ttl: TTL_SECONDS });
}

async function sign(text: string, secret: string): Promise<string> {
  const encoder = new TextEncoder();
  const hmac = { name: 'HMAC', hash: 'SHA-1' };
  const key = await crypto.subtle.importKey('raw', encoder.encode(secret), hmac, false, ['sign']);
  const signature = await crypto.subtle.sign(hmac, key, encoder.encode(text));
  return btoa(String.fromCharCode(...new Uint8Array(signature)));
}
