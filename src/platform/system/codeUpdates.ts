import * as Updates from 'expo-updates';

/** Newer code that needs no new package: an update over the air, or a newer web build. */
export interface CodeUpdates {
  /** Which code runs; null where updates over the air are not set up. */
  overTheAir: { isEmbedded: boolean; updateId: string | null } | null;
  /** Gets it ready for the next start. False when there is none. */
  fetchNewer(): Promise<boolean>;
  /** Starts the app again, with the newest code. */
  reload(): Promise<void>;
}

const isEnabled = Updates.isEnabled && !__DEV__;

export const codeUpdates: CodeUpdates = {
  overTheAir: isEnabled
    ? { isEmbedded: Updates.isEmbeddedLaunch, updateId: Updates.updateId }
    : null,

  async fetchNewer() {
    if (!isEnabled || !(await Updates.checkForUpdateAsync()).isAvailable) return false;
    return (await Updates.fetchUpdateAsync()).isNew;
  },

  reload: () => Updates.reloadAsync(),
};
