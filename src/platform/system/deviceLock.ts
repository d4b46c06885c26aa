import {
  AuthenticationType,
  authenticateAsync,
  cancelAuthenticate,
  getEnrolledLevelAsync,
  isEnrolledAsync,
  SecurityLevel,
  supportedAuthenticationTypesAsync,
} from 'expo-local-authentication';

export type UnlockMethod = 'face unlock' | 'fingerprint' | 'device passcode';

/** The system's screen lock. */
export interface DeviceLock {
  /** Returns null if no screen lock is set up. */
  method(): Promise<UnlockMethod | null>;
  /**
   * Asks the person to unlock, and returns whether they did. The device passcode is always
   * accepted.
   */
  ask(promptMessage: string, cancelLabel: string): Promise<boolean>;
  /** Closes the open prompt, which then counts as not unlocked. */
  cancel(): void;
}

/** Null on platforms where an app can't use the screen lock. */
export const deviceLock: DeviceLock | null = {
  async method() {
    if ((await getEnrolledLevelAsync()) === SecurityLevel.NONE) return null;
    const kinds = (await isEnrolledAsync()) ? await supportedAuthenticationTypesAsync() : [];
    if (kinds.includes(AuthenticationType.FACIAL_RECOGNITION)) return 'face unlock';
    return kinds.includes(AuthenticationType.FINGERPRINT) ? 'fingerprint' : 'device passcode';
  },

  async ask(promptMessage, cancelLabel) {
    const answer = await authenticateAsync({
      promptMessage,
      cancelLabel,
      disableDeviceFallback: false,
    });
    return answer.success;
  },

  // If the prompt can't be closed, the person closes it.
  cancel: () => void cancelAuthenticate().catch(() => {}),
};
