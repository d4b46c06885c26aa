import { secureStorage } from '@/platform/storage/secureStorage';

/** What opens the person's Google Drive to this app. */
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

/** Google sends a refresh token only now and then: the last one is kept. */
export async function saveGoogleTokens(userId: string, tokens: GoogleDriveTokens): Promise<void> {
  const refreshToken =
    tokens.refreshToken || (await loadGoogleTokens(userId))?.refreshToken || null;
  await secureStorage.set(keyOf(userId), JSON.stringify({ ...tokens, refreshToken }));
}

export const removeGoogleTokens = (userId: string): Promise<void> =>
  secureStorage.remove(keyOf(userId));

const keyOf = (userId: string) => `halu.gdrive.v1.${userId}`;
