/*
 * Turns push notifications on or off for this device and explains in the footer why they can't
 * arrive. The person's wish is kept in the settings, apart from `result`, which drives the footer
 * and can make the switch show as off. `expectedResult` estimates it on mount and whenever the app
 * comes to the front, and turning the switch on replaces it with the real outcome. The sender name
 * is a setting of the account and goes through `usePrivacySetting` instead.
 */
import { useEffect, useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { type Phrase, useTx } from '@/i18n/phrases';
import { onForegroundChange } from '@/platform/system/appState';
import { canReceivePush, mayNotify, pushProjectId } from '@/platform/system/notifications';
import { notify } from '@/ui/dialogs';
import { ToggleRow } from '@/ui/list/ToggleRow';
import {
  type PushRegistrationResult,
  registerForPush,
  unregisterPush,
} from '../../notifications/pushRegistration';
import { SettingsCard } from '../SettingsCard';
import { usePrivacySetting } from './usePrivacySetting';

/**
 * Used for the footer and for the dialog after a failed attempt. The `Record` type demands a note
 * for each outcome, so a new one won't compile without its text.
 */
const NOTES: Record<PushRegistrationResult, Phrase> = {
  registered: 'Notifications never include message text.',
  denied: 'Notifications are blocked for Halu in the system settings.',
  'no-project-id':
    'Push notifications are not configured for this build: it has no push project ID.',
  unsupported: 'Push notifications need the iOS or Android app on a real device.',
  error: 'Could not register for push notifications. Try again later.',
};

export function NotificationsCard() {
  const tx = useTx();
  // Null in a demo, where `toggle` then only saves the wish and registers nothing.
  const deviceId = useAuthStore((state) => (state.isDemo ? null : state.deviceId));
  const { notifications, set } = useSettingsStore();
  const previews = usePrivacySetting('notificationPreviews');
  // Starts with the good outcome, so that no warning flashes up before the first check is done.
  const [result, setResult] = useState<PushRegistrationResult>('registered');
  const [isBusy, setBusy] = useState(false);

  // What `onForegroundChange` returns becomes the cleanup of the effect.
  useEffect(() => {
    const look = () => expectedResult().then(setResult);
    void look();
    // The person may have changed the permission in the system's settings.
    return onForegroundChange((isInFront) => isInFront && look());
  }, []);

  async function turnOn(deviceId: string) {
    const outcome = await registerForPush(deviceId);
    setResult(outcome);
    // The wish is saved only after registering has worked. Any other outcome leaves it as it was.
    if (outcome === 'registered') set({ notifications: true });
    else notify(tx('Notifications'), tx(NOTES[outcome]));
  }

  async function turnOff(deviceId: string) {
    // Comes before the setting: if this fails, the setting stays on and `toggle` shows the error.
    await unregisterPush(deviceId);
    set({ notifications: false });
  }

  async function toggle(on: boolean) {
    if (!deviceId) return set({ notifications: on });
    setBusy(true);
    // Catching the error here also lets the function go on, so the switch doesn't stay busy after
    // a failure.
    await (on ? turnOn(deviceId) : turnOff(deviceId)).catch((error) =>
      notify(tx('Could not change notifications'), friendlyError(error)),
    );
    setBusy(false);
  }

  return (
    <SettingsCard title={tx('Notifications')} footer={tx(NOTES[result])}>
      <ToggleRow
        icon="bell"
        label={tx('Push notifications on this device')}
        // Shown as off if no pushes can arrive, even if the person wants them.
        value={notifications && (!deviceId || result === 'registered')}
        busy={isBusy}
        onChange={toggle}
      />
      <ToggleRow
        icon="user"
        label={tx('Show sender name')}
        sublabel={tx('Off: notifications only say "New message".')}
        {...previews}
      />
    </SettingsCard>
  );
}

/** Returns the expected result of registering, without asking the person or the server. */
async function expectedResult(): Promise<PushRegistrationResult> {
  // The order decides which reason is named: a device that can't receive pushes is reported as
  // such, even if the project ID is missing too.
  if (!canReceivePush) return 'unsupported';
  if (!pushProjectId()) return 'no-project-id';
  // If the permission can't be read, it counts as given, so the footer doesn't claim that
  // notifications are blocked.
  return (await mayNotify().catch(() => true)) ? 'registered' : 'denied';
}
