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

/** What the owner unlocks the device with. */
export interface DeviceLock {
  /** Null where no screen lock is set up. */
  method(): Promise<UnlockMethod | null>;
  /** Whether the person has shown to be the owner. The passcode always counts. */
  ask(promptMessage: string, cancelLabel: string): Promise<boolean>;
  /** Closes the open prompt, which lets nobody in. */
  cancel(): void;
}

/** Null where an app cannot ask for it. */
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

  // Should it stay, the person closes it.
  cancel: () => void cancelAuthenticate().catch(() => {}),
};
