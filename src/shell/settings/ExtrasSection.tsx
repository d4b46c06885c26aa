/*
 * Draws the settings card with the ways to payments and bots; it holds no state, and each row only
 * navigates to a screen of its own.
 */
import { router } from 'expo-router';
import { useT } from '@/i18n/translate';
import { Row } from '@/ui/list/Row';
import { SettingsCard } from './SettingsCard';

export function ExtrasSection() {
  const t = useT();
  return (
    <SettingsCard title={t('settings.sections.extras')} index={4}>
      <Row
        icon="wallet"
        label={t('settings.payments')}
        sublabel={t('settings.paymentsHint')}
        onPress={() => router.navigate('/payments')}
      />
      <Row
        icon="bot"
        label={t('settings.bots')}
        sublabel={t('settings.botsHint')}
        onPress={() => router.navigate('/bots')}
      />
    </SettingsCard>
  );
}
