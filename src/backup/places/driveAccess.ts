import { loadGoogleTokens, removeGoogleTokens, saveGoogleTokens } from '@/core/auth/googleTokens';
import { isSignedIn } from '@/core/auth/session';
import { untilSignOut } from '@/core/auth/signOutSteps';
import { supabase } from '@/core/backend';
import { fetchInTime } from '@/core/backendFetch';
import { functionError } from '@/media/functionError';
import { BackupError } from '../format/backupError';

/** An error that goes away when the person connects Google Drive again. */
export class DriveNotConnectedError extends BackupError {
  override name = 'DriveNotConnectedError';

  constructor(message = 'Google Drive is not connected. Connect it in Settings -> Chat backup.') {
    super(message, 'input');
  }
}

const UNREACHABLE = 'Could not reach Google Drive. Try again later.';
const TOKEN_LIFE_S = 3600;
const EARLY_MS = 120_000;

export async function isDriveConnected(userId: string): Promise<boolean> {
  const tokens = await loadGoogleTokens(userId);
  return tokens !== null && (tokens.refreshToken !== null || tokens.expiresAt > Date.now());
}

/** Removes the access from this device only. */
export const disconnectDrive = removeGoogleTokens;

/**
 * Sends a request in the person's name. Throws when Google refuses it. The caller must check for
 * other failures.
 */
export async function driveFetch(
  userId: string,
  address: string,
  init: RequestInit & { headers?: Record<string, string> } = {},
): Promise<Response> {
  const send = async (wasRefused = false) => {
    const headers = { ...init.headers, ...(await authorization(userId, wasRefused)) };
    return fetchInTime(address, { ...init, headers, signal: untilSignOut() });
  };
  const first = await send();
  const response = first.status === 401 ? await send(true) : first;
  if (response.status !== 401 && response.status !== 403) return response;

  // A response without JSON has no reason.
  const reason = (await response.json().catch(() => null))?.error?.errors?.[0]?.reason;
  if (reason === 'storageQuotaExceeded')
    throw new BackupError(
      'Your Google Drive is full. Free up some space there and try again.',
      'input',
    );
  if (/ratelimitexceeded$/i.test(reason)) throw new Error(UNREACHABLE);
  throw new DriveNotConnectedError(
    'Halu is not allowed to use your Google Drive. Connect Google Drive again.',
  );
}

/** Returns the header for a request in the person's name. */
export async function authorization(userId: string, wasRefused = false) {
  const token = await accessToken(userId, wasRefused);
  // The tokens stay on the device after signing out, and would still work.
  if (!isSignedIn(userId)) throw new Error('Not signed in');
  return { authorization: `Bearer ${token}` };
}

async function accessToken(userId: string, wasRefused: boolean): Promise<string> {
  const tokens = await loadGoogleTokens(userId);
  if (!tokens) throw new DriveNotConnectedError();
  if (!wasRefused && tokens.expiresAt > Date.now()) return tokens.accessToken;
  const { refreshToken } = tokens;
  if (!refreshToken) {
    await disconnectDrive(userId);
    throw new DriveNotConnectedError(
      'Your Google Drive session expired. Connect Google Drive again.',
    );
  }

  const body = { refresh_token: refreshToken };
  const { data, error } = await supabase.functions.invoke('google-token', { body });
  if (!data?.access_token) {
    const refusal = await functionError(error, UNREACHABLE);
    if (refusal !== 'reconnect') throw new Error(refusal);
    await disconnectDrive(userId);
    throw new DriveNotConnectedError(
      'Google Drive access was removed. Connect Google Drive again.',
    );
  }
  // The person may have disconnected Drive or erased this device during the request.
  if (!(await loadGoogleTokens(userId))) throw new DriveNotConnectedError();
  const life = Math.min(Number(data.expires_in) || TOKEN_LIFE_S, TOKEN_LIFE_S);
  const expiresAt = Date.now() + life * 1000 - EARLY_MS;
  await saveGoogleTokens(userId, { accessToken: data.access_token, refreshToken, expiresAt });
  return data.access_token;
}
