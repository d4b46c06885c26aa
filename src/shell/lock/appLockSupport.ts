import { useEffect, useState } from 'react';
import { type Phrase, tx } from '@/i18n/phrases';
import { deviceLock, type UnlockMethod } from '@/platform/system/deviceLock';

export type AppLockSupport =
  { available: true; label: UnlockMethod } | { available: false; reason: Phrase };

/**
 * Returns how the owner unlocks this device, or the reason why Halu can't use a screen lock here.
 * Never fails.
 */
export async function appLockSupport(): Promise<AppLockSupport> {
  if (!deviceLock) return lacking('App lock needs the Android app. A browser can’t lock Halu.');
  try {
    const label = await deviceLock.method();
    if (label) return { available: true, label };
    return lacking(
      'Set up a screen lock (PIN, pattern, Face ID or fingerprint) on this device first.',
    );
  } catch {
    return lacking('Authentication is not available.');
  }
}

const lacking = (reason: Phrase): AppLockSupport => ({ available: false, reason });

/** Returns null until the device has answered. */
export function useAppLockSupport(): AppLockSupport | null {
  const [support, setSupport] = useState<AppLockSupport | null>(null);
  useEffect(() => void appLockSupport().then(setSupport), []);
  return support;
}

/** Opens the system's prompt. Returns false if it is cancelled or fails. */
export async function authenticate(promptMessage: string): Promise<boolean> {
  return (await deviceLock?.ask(promptMessage, tx('Cancel')).catch(() => false)) ?? false;
}
