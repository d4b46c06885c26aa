import * as Updates from 'expo-updates';

/**
 * Finds newer code that doesn't need a new app package: an over-the-air update, or a newer web
 * build.
 */
export interface CodeUpdates {
  /** The running code. Null if over-the-air updates are not set up. */
  overTheAir: { isEmbedded: boolean; updateId: string | null } | null;
  /** Downloads newer code for the next start. Returns false if there is none. */
  fetchNewer(): Promise<boolean>;
  /** Restarts the app with the newest code. */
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
