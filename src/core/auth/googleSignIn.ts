import type { AuthError } from '@supabase/supabase-js';
import { supabase } from '@/core/backend';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { openSignInWindow, returnLink } from '@/platform/network/signInWindow';
import { authRepository } from './authRepository';
import { clientStorage, SESSION_KEY } from './clientStorage';
import { saveGoogleTokens } from './googleTokens';

/**
 * The last scope gives access to a folder of the person's Google Drive that only this app can see.
 */
export const GOOGLE_SCOPES = 'openid email profile https://www.googleapis.com/auth/drive.appdata';

const OPTIONS = {
  redirectTo: returnLink,
  scopes: GOOGLE_SCOPES,
  queryParams: { access_type: 'offline', prompt: 'consent select_account' },
  skipBrowserRedirect: true,
};

const TOKEN_LIFE_S = 3600;
const EARLY_MS = 120_000;

/**
 * Links with tokens are accepted only while our own sign-in window is open. Otherwise, anybody
 * could send a link that signs the person in to an account of the sender.
 */
let isWindowOpen = false;

/** Returns the user id, or null if the person has closed the window. */
export function signInWithGoogle(): Promise<string | null> {
  return throughWindow(
    supabase.auth.signInWithOAuth({ provider: 'google', options: OPTIONS }),
    'Google sign-in is not available.',
  );
}

/**
 * Gives the signed-in account access to the person's Google Drive, however the person has signed
 * in. Returns null if the person has closed the window.
 */
export async function connectGoogleDrive(): Promise<string | null> {
  const { session } = (await supabase.auth.getSession()).data;
  // Ask the backend each time, because a new password removes some identities.
  const { data, error } = await supabase.auth.getUserIdentities();
  if (error) throw error;
  const isLinked = data.identities.some(({ provider }) => provider === 'google');
  const credentials = { provider: 'google', options: OPTIONS } as const;
  const userId = await throughWindow(
    isLinked ? supabase.auth.signInWithOAuth(credentials) : supabase.auth.linkIdentity(credentials),
    'Google is not available.',
  );
  if (session && userId && userId !== session.user.id) {
    // The chosen Google account has signed the client in to another account here, so restore the
    // session.
    await clientStorage.setItem(SESSION_KEY, JSON.stringify(session));
    await supabase.realtime.setAuth();
    throw new Error('This Google account belongs to another Halu account.');
  }
  const deviceId = userId && (await cryptoManager.getDeviceId(userId));
  if (deviceId) await authRepository.bindDevice(deviceId);
  return userId;
}

async function throughWindow(
  start: Promise<{ data: { url?: string | null }; error: AuthError | null }>,
  failure: string,
): Promise<string | null> {
  const { data, error } = await start;
  if (error) throw error;
  if (!data.url) throw new Error(failure);

  isWindowOpen = true;
  try {
    const url = await openSignInWindow(data.url);
    return url && (await completeOAuthFromUrl(url));
  } finally {
    isWindowOpen = false;
  }
}

/**
 * Creates a session from the address to which the sign-in page has returned. Returns the user id.
 */
export async function completeOAuthFromUrl(url: string): Promise<string> {
  const link = parseAuthUrl(url);
  const refusal = link.error_description || link.error;
  if (refusal) throw new Error(refusal.replaceAll('+', ' '));

  const { data, error } = await openSession(link);
  if (error) throw error;
  const { session } = data;
  const userId = session?.user.id;
  if (!userId) throw new Error('Google sign-in failed.');

  const accessToken = link.provider_token || session.provider_token;
  if (accessToken) {
    const refreshToken = link.provider_refresh_token || session.provider_refresh_token || null;
    const life = (link.code && session.expires_in) || Number(link.expires_in) || TOKEN_LIFE_S;
    const expiresAt = Date.now() + Math.min(life, TOKEN_LIFE_S) * 1000 - EARLY_MS;
    await saveGoogleTokens(userId, { accessToken, refreshToken, expiresAt });
  }
  return userId;
}

async function openSession(link: Record<string, string>) {
  const { code, sb_flow_id: flowId, access_token, refresh_token } = link;
  // A code is useless without the secret that this device has stored when it opened the sign-in
  // page.
  if (code) return supabase.auth.exchangeCodeForSession(code, { flowId });
  if (!isWindowOpen || !access_token || !refresh_token)
    throw new Error('Google sign-in was cancelled.');
  return supabase.auth.setSession({ access_token, refresh_token });
}

export function isAuthCallbackUrl(url: string): boolean {
  const link = parseAuthUrl(url);
  return ['access_token', 'code', 'error', 'error_description'].some((name) => name in link);
}

/**
 * Reads the parameters of the query and of the fragment. If both have the same one, the fragment's
 * value counts.
 */
export function parseAuthUrl(url: string): Record<string, string> {
  const [front = '', ...fragment] = url.split('#');
  const [, ...query] = front.split('?');
  return Object.fromEntries([
    ...new URLSearchParams(query.join('?')),
    ...new URLSearchParams(fragment.join('#')),
  ]);
}
