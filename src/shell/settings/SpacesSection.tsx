/*
 * Lists the preference sections for spaces, each opening the same screen with a different
 * `section` parameter, and adds a separate card that leads to the spaces tab. Both cards have
 * index 4, so they share one place in the order of appearance.
 */
import { router } from 'expo-router';
import { useT } from '@/i18n/translate';
import { offeredSections } from '@/spaces/preferences/prefSections';
import { Row } from '@/ui/list/Row';
import { useLayout } from '@/ui/useLayout';
import { SettingsCard } from './SettingsCard';

export function SpacesSection() {
  const t = useT();
  // The width affects which sections `offeredSections` returns, so the rows can change when the
  // window is resized.
  const { isWide } = useLayout();
  return (
    <>
      <SettingsCard title={t('settings.sections.spaces')} index={4}>
        {offeredSections(isWide).map(({ key, icon }) => (
          <Row
            key={key}
            icon={icon}
            label={t(`spaces.pref.nav.${key}`)}
            sublabel={t(`spaces.pref.nav.${key}Hint`)}
            onPress={() =>
              router.navigate({ pathname: '/space/preferences', params: { section: key } })
            }
          />
        ))}
      </SettingsCard>
      <SettingsCard index={4}>
        <Row
          icon="spaces"
          label={t('settings.openSpaces')}
          sublabel={t('settings.openSpacesHint')}
          onPress={() => router.navigate('/(tabs)/spaces')}
        />
      </SettingsCard>
    </>
  );
}
