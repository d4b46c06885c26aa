import { secureStorage } from '@/platform/storage/secureStorage';

/** The tokens with which this app uses the person's Google Drive. */
export interface GoogleDriveTokens {
  accessToken: string;
  refreshToken: string | null;
  /** Milliseconds since 1970. */
  expiresAt: number;
}

export async function loadGoogleTokens(userId: string): Promise<GoogleDriveTokens | null> {
  const text = await secureStorage.get(keyOf(userId));
  return text ? JSON.parse(text) : null;
}

/**
 * Keeps the last refresh token if there is no new one, because Google sends one only now and then.
 */
export async function saveGoogleTokens(userId: string, tokens: GoogleDriveTokens): Promise<void> {
  const refreshToken =
    tokens.refreshToken || (await loadGoogleTokens(userId))?.refreshToken || null;
  await secureStorage.set(keyOf(userId), JSON.stringify({ ...tokens, refreshToken }));
}

export const removeGoogleTokens = (userId: string): Promise<void> =>
  secureStorage.remove(keyOf(userId));

const keyOf = (userId: string) => `halu.gdrive.v1.${userId}`;
