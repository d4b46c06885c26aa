/*
 * Shows the switch of the app lock and, while the lock is on, the timeouts to choose from. Turning
 * it on passes a fresh support check and then an unlock before the store changes; turning it off
 * writes to the store directly. The support value from the hook only shapes the texts and the
 * disabled state.
 */
import { useTx } from '@/i18n/phrases';
import { notify } from '@/ui/dialogs';
import { ChoiceRow } from '@/ui/list/ChoiceRow';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { APP_LOCK_TIMEOUTS } from '../../lock/appLockRules';
import { useAppLockStore } from '../../lock/appLockStore';
import { appLockSupport, authenticate, useAppLockSupport } from '../../lock/appLockSupport';
import { SettingsCard } from '../SettingsCard';

export function AppLockCard() {
  const tx = useTx();
  const support = useAppLockSupport();
  const { enabled, timeoutSeconds, setEnabled, setTimeoutSeconds } = useAppLockStore();
  // Stays false while support isn't known yet, so the switch isn't disabled too early. TypeScript
  // also narrows `support` through this constant, which lets the footer read `support.reason`.
  const isUnavailable = support?.available === false;

  /** Asks for an unlock first, so that only a person who can open the lock can turn it on. */
  async function turnOn() {
    // The hook's value may still be missing at this point, but this one is awaited. A failed
    // unlock changes nothing, so the switch stays off.
    const now = await appLockSupport();
    if (!now.available) notify(tx('App lock'), tx(now.reason));
    else if (await authenticate(tx('Turn on app lock'))) setEnabled(true);
  }

  // The switch is disabled only if the lock is both unavailable and off. A lock that is already on
  // can still be turned off after support has gone.
  return (
    <SettingsCard
      title={tx('App lock')}
      footer={tx(
        isUnavailable
          ? support.reason
          : 'Require Face ID, fingerprint or your device passcode to open Halu. The app is hidden in the app switcher while locked.',
      )}
      dense
    >
      <ToggleRow
        icon="lock"
        label={
          support?.available
            ? tx('Lock with {{method}}', { method: tx(support.label) })
            : tx('App lock')
        }
        value={enabled}
        disabled={isUnavailable && !enabled}
        onChange={(on) => (on ? turnOn() : setEnabled(false))}
      />
      {enabled &&
        APP_LOCK_TIMEOUTS.map(({ seconds, label }) => (
          <ChoiceRow
            key={seconds}
            label={tx(label)}
            selected={seconds === timeoutSeconds}
            onPress={() => setTimeoutSeconds(seconds)}
          />
        ))}
    </SettingsCard>
  );
}
