import { findCaller, type Settings } from '../_shared/backend.ts';

/** A connection that starts anew uses the same credentials: they outlive the app's cache and a call. */
const TTL_SECONDS = 86_400;

/**
 * Lets somebody who is signed in use the relays for calls, which know the same secret, for a day at
 * least. Whoever asks all day long stays one user there, with the share of one.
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
