/*
 * Renders the privacy card of the settings: two switches that save at once, and rows that lead
 * elsewhere. A flipped switch goes through `save` to the privacy service, while the shown values
 * come back from the settings store. Rows that depend on the platform or on a real account are
 * left out where they don't apply.
 */
import { router } from 'expo-router';
import { customSoundsSupported, openMessageSoundSettings } from '@/chat/chatSounds';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import type { PrivacySettings } from '@/core/settings/privacyRules';
import { updatePrivacySettings } from '@/core/settings/privacyService';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { useT } from '@/i18n/translate';
import { notify } from '@/ui/dialogs';
import { Row } from '@/ui/list/Row';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { useAppLockStore } from '../lock/appLockStore';
import { BackupRow } from './BackupRow';
import { ChosenValue } from './ChosenValue';
import { SettingsCard } from './SettingsCard';

export function PrivacySection() {
  const t = useT();
  // The switches keep no state of their own here, so they show what the store holds, not what was
  // last tapped.
  const { readReceipts, typingIndicators } = useSettingsStore();
  const isDemo = useAuthStore((state) => state.isDemo);
  // Only picks the "on" or "off" text. Tapping the row opens the privacy screen and doesn't change
  // the lock.
  const hasLock = useAppLockStore((state) => state.enabled);
  const tellFailure = (error: unknown) => notify(t('settings.saveFailed'), friendlyError(error));
  // Sends just the changed field, such as `{ readReceipts: false }`, so one switch can't overwrite
  // the other. The catch turns a failed save into a notice.
  const save = (change: Partial<PrivacySettings>) =>
    updatePrivacySettings(change).catch(tellFailure);
  const openPrivacy = () => router.navigate('/settings/privacy');

  return (
    <SettingsCard title={t('settings.sections.privacy')} index={2}>
      <ToggleRow
        icon="checks"
        label={t('settings.readReceipts')}
        sublabel={t('settings.readReceiptsHint')}
        value={readReceipts}
        onChange={(on) => save({ readReceipts: on })}
      />
      <ToggleRow
        icon="edit"
        label={t('settings.typing')}
        sublabel={t('settings.typingHint')}
        value={typingIndicators}
        onChange={(on) => save({ typingIndicators: on })}
      />
      <Row
        icon="eyeOff"
        label={t('settings.privacyMore')}
        sublabel={t('settings.privacyMoreHint')}
        onPress={openPrivacy}
      />
      {customSoundsSupported && (
        <Row
          icon="bell"
          label={t('settings.messageSound')}
          sublabel={t('settings.messageSoundHint')}
          onPress={() => openMessageSoundSettings().catch(tellFailure)}
        />
      )}
      <Row
        icon="fingerprint"
        label={t('settings.appLock')}
        right={<ChosenValue value={t(hasLock ? 'common.on' : 'common.off')} />}
        onPress={openPrivacy}
      />
      {!isDemo && <BackupRow />}
    </SettingsCard>
  );
}
