/*
 * Loads the account's active devices whenever the screen gains focus, and compares them with the
 * key directory to find keys that the list lacks. Logging out another device, or all others, goes
 * through a confirmation and then revoke, which marks the work as busy and loads the list again.
 * Logging out this device calls the auth store instead.
 */
import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { type AccountDevice, authRepository } from '@/core/auth/authRepository';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { type Phrase, tx } from '@/i18n/phrases';
import { confirmAction, notify } from '@/ui/dialogs';
import { findUnlistedKeys } from './unlistedDevices';

/** The devices that can read the account's messages, and the ways to log them out. */
export function useDevices() {
  const ownId = useAuthStore((state) => state.deviceId);
  const logout = useAuthStore((state) => state.logout);
  const [devices, setDevices] = useState<AccountDevice[] | null>(null);
  const [unlistedKeys, setUnlistedKeys] = useState<string[]>([]);
  /** The id of a device that is being logged out, or "others". */
  const [busy, setBusy] = useState<string | null>(null);

  const load = useCallback(async () => {
    try {
      const active = (await authRepository.listDevices()).filter(({ revokedAt }) => !revokedAt);
      setDevices(active);
      setUnlistedKeys(await findUnlistedKeys(active));
    } catch (error) {
      // After a failed first load, null becomes an empty list, so the screen no longer counts as
      // loading. A list that is already shown stays.
      setDevices((shown) => shown ?? []);
      notify(tx('Could not load devices'), friendlyError(error));
    }
  }, []);
  // The inner callback must return nothing, since useFocusEffect takes a returned value for a
  // cleanup function. Hence the void before the promise.
  useFocusEffect(useCallback(() => void load(), [load]));

  async function revoke(mark: string, failure: Phrase, work: Promise<void>) {
    setBusy(mark);
    // The second handler covers only a failure of the work, as load reports its own errors. Either
    // way the next line is reached and busy ends.
    await work.then(load, (error) => notify(tx(failure), friendlyError(error)));
    setBusy(null);
  }

  function logOut({ id, deviceLabel: name }: AccountDevice) {
    const asking = { confirmLabel: tx('Log out'), destructive: true };
    if (id === ownId)
      return confirmAction({
        ...asking,
        title: tx('Log out'),
        message: tx(
          'Sign out on this device? Notifications stop. Your keys and chats stay on this device so you can sign back in.',
        ),
        // The app then shows the sign-in screen by itself.
        onConfirm: logout,
      });
    return confirmAction({
      ...asking,
      title: tx('Log out device'),
      message: tx(
        'Log out "{{name}}"? It stops receiving new messages and notifications and can no longer send. Messages already on it stay there.',
        { name },
      ),
      // The request starts only inside this callback, so nothing is sent before the person
      // confirms.
      onConfirm: () => revoke(id, 'Could not log out the device', authRepository.revokeDevice(id)),
    });
  }

  const logOutOthers = () =>
    confirmAction({
      title: tx('Log out all other devices'),
      message: tx(
        'Every other device is unlinked and signed out of your account. Only this device keeps working.',
      ),
      confirmLabel: tx('Log out others'),
      destructive: true,
      onConfirm: () =>
        revoke(
          'others',
          'Could not log out other devices',
          authRepository.revokeOtherDevices(ownId),
        ),
    });

  return { devices, unlistedKeys, ownId, busy, logOut, logOutOthers };
}
