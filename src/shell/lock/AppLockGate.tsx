import { lazy, type ReactNode, Suspense } from 'react';
// biome-ignore lint/style/noRestrictedImports: The lock does not wait for itself.
import { BackHandler, Modal, StyleSheet, View } from 'react-native';
import { useCover } from '@/platform/system/cover';
import { LockScreen, PrivacyCover } from './LockScreen';

const LockedCall = lazy(async () => ({ default: (await import('./LockedCall')).LockedCall }));

/** Covers the whole app while it is locked. The app keeps running underneath. */
export function AppLockGate({ children }: { children: ReactNode }) {
  const cover = useCover((state) => state.cover);
  return (
    <>
      <View aria-hidden={!!cover} collapsable={false} style={[styles.app, cover && styles.hidden]}>
        {children}
      </View>
      {/* Sheets and dialogs are windows, so only a newer window can cover them. */}
      {cover && (
        <Modal onRequestClose={BackHandler.exitApp} statusBarTranslucent navigationBarTranslucent>
          {cover === 'lock' ? (
            <Suspense fallback={<LockScreen />}>
              <LockedCall />
            </Suspense>
          ) : (
            <PrivacyCover />
          )}
        </Modal>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  app: { flex: 1 },
  hidden: { opacity: 0, pointerEvents: 'none' },
});
