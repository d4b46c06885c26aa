/*
 * Renders the security card and owns the two sheets that it can open. Some rows navigate to other
 * screens, while the others set which sheet is visible. A demo account sees only the explanation
 * of how it is protected.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { Row } from '@/ui/list/Row';
import { DeviceKeysSheet } from './DeviceKeysSheet';
import { ProtectionSheet } from './ProtectionSheet';
import { SettingsCard } from './SettingsCard';

export function SecuritySection() {
  const t = useT();
  // Each row has its own condition instead of one fragment around them all. `SettingsCard` draws
  // lines between its direct children, and a fragment would count as a single child. Rows left out
  // as `false` are dropped there, so they leave no stray line.
  const isDemo = useAuthStore((state) => state.isDemo);
  // One value for both sheets means that at most one is visible. `null` means neither.
  const [sheet, setSheet] = useState<'keys' | 'protection' | null>(null);
  const close = () => setSheet(null);

  return (
    <View>
      <SettingsCard title={t('settings.sections.security')} index={3}>
        {!isDemo && (
          <Row
            icon="devices"
            label={t('settings.devices')}
            sublabel={t('settings.devicesHint')}
            onPress={() => router.navigate('/settings/devices')}
          />
        )}
        {!isDemo && (
          <Row
            icon="qr"
            label={t('settings.transfer')}
            sublabel={t('settings.transferHint')}
            onPress={() => router.navigate('/devices')}
          />
        )}
        {!isDemo && (
          <Row
            icon="eye"
            label={t('settings.findMe')}
            sublabel={t('settings.findMeHint')}
            onPress={() => router.navigate('/discovery/settings')}
          />
        )}
        {!isDemo && (
          <Row
            icon="key"
            label={t('settings.identityKey')}
            sublabel={t('settings.identityKeyHint')}
            onPress={() => setSheet('keys')}
          />
        )}
        <Row
          icon="shieldCheck"
          label={t('settings.howProtected')}
          sublabel={t('settings.howProtectedHint')}
          onPress={() => setSheet('protection')}
        />
      </SettingsCard>
      {!isDemo && <DeviceKeysSheet visible={sheet === 'keys'} onClose={close} />}
      <ProtectionSheet visible={sheet === 'protection'} onClose={close} />
    </View>
  );
}
