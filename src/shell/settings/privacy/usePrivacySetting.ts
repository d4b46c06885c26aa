/*
 * Joins one privacy setting in the store to a control, in a shape that can be spread onto a toggle
 * row. `onChange` doesn't write the value itself but leaves that to `updatePrivacySettings`.
 */
import { useState } from 'react';
import { friendlyError } from '@/core/backend';
import type { PrivacySettings } from '@/core/settings/privacyRules';
import { updatePrivacySettings } from '@/core/settings/privacyService';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { tx } from '@/i18n/phrases';
import { notify } from '@/ui/dialogs';

/** A privacy setting of the account. Its value changes only after the server has stored it. */
export function usePrivacySetting<Key extends keyof PrivacySettings>(key: Key) {
  const value = useSettingsStore((state): PrivacySettings[Key] => state[key]);
  const [busy, setBusy] = useState(false);

  async function onChange(wanted: PrivacySettings[Key]) {
    setBusy(true);
    // A failure ends in a dialog, and the line after this still runs and clears `busy`.
    await updatePrivacySettings({ [key]: wanted }).catch((error) =>
      notify(tx('Could not save'), friendlyError(error)),
    );
    setBusy(false);
  }
  return { value, busy, onChange };
}
