/*
 * Drives the screen that searches the address book, as a state that moves from intro through
 * reading and matching to results. `start` does the reading and the lookup in turn, and progress
 * from each batch updates the state. Any error leads back to the intro and is then explained in a
 * dialog that depends on its type.
 */
import { useState } from 'react';
import { Linking } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { t } from '@/i18n/translate';
import { confirmAction, notify } from '@/ui/dialogs';
import {
  ContactsPermissionError,
  ContactsUnavailableError,
  discoveryRepository,
} from './discoveryRepository';
import type { Findings } from './findFriends';

export type Search =
  | { phase: 'intro' | 'reading' }
  | { phase: 'matching'; progress: number }
  | { phase: 'results'; findings: Findings };

/** Searches the address book once. The results are gone when the screen closes. */
export function useFindFriends() {
  const [search, setSearch] = useState<Search>({ phase: 'intro' });
  // Passed on so that the search skips the person's own address. Without an email, nothing is
  // skipped.
  const myEmail = useAuthStore((state) => state.user?.email);

  async function start() {
    setSearch({ phase: 'reading' });
    try {
      const contacts = await discoveryRepository.readAddressBook();
      setSearch({ phase: 'matching', progress: 0 });
      const findings = await discoveryRepository.findFriends(contacts, {
        myEmail,
        // With four batches this goes from 0.25 to 1. An empty address book has no batches, so it
        // is not called and nothing is divided by zero.
        onProgress: (done, all) => setSearch({ phase: 'matching', progress: done / all }),
      });
      setSearch({ phase: 'results', findings });
    } catch (error) {
      // Leaves the waiting phases, so that the search can be started again.
      setSearch({ phase: 'intro' });
      tell(error);
    }
  }

  return { search, start };
}

function tell(error: unknown): void {
  if (error instanceof ContactsUnavailableError)
    notify(t('discovery.unavailableTitle'), t('discovery.unavailable'));
  else if (!(error instanceof ContactsPermissionError))
    notify(t('discovery.failed'), friendlyError(error));
  else if (error.canAskAgain) notify(t('discovery.permissionTitle'), t('discovery.permissionAsk'));
  else
    void confirmAction({
      title: t('discovery.permissionTitle'),
      message: t('discovery.permissionBlocked'),
      confirmLabel: t('discovery.openSettings'),
      // Once the system no longer asks, another attempt would fail the same way, so the settings
      // are offered instead.
      onConfirm: () => Linking.openSettings(),
    });
}
