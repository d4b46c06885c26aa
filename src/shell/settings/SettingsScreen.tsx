/*
 * Picks the settings layout by window width: two panes when wide, otherwise a single scrolling
 * page. Both are built from the same `SECTIONS`, so a section added there appears in either
 * layout.
 */
import { Text } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Row } from '@/ui/list/Row';
import { Screen } from '@/ui/Screen';
import { ScrollArea } from '@/ui/ScrollArea';
import { useLayout } from '@/ui/useLayout';
import { askToLogOut, useLogOutLabel } from './logOut';
import { ProfileCard } from './ProfileCard';
import { SettingsCard } from './SettingsCard';
import { SettingsPanes } from './SettingsPanes';
import { SECTIONS } from './sections';

export function SettingsScreen() {
  // Crossing the width limit replaces one component with the other, so local state, such as the
  // section chosen in the panes, is lost.
  return useLayout().isWide ? <SettingsPanes /> : <SettingsPage />;
}

/** The settings in a narrow window: all sections, one below the other. */
function SettingsPage() {
  const t = useT();
  const styles = useStyles();
  // Only the top inset is used. At the bottom, the column's padding of 48 keeps the footer off the
  // edge.
  const { top } = useSafeAreaInsets();
  const logOutLabel = useLogOutLabel();
  return (
    <Screen style={{ paddingTop: top }}>
      <ScrollArea contentContainerStyle={styles.column}>
        <Text role="heading" style={styles.title}>
          {t('settings.title')}
        </Text>
        <ProfileCard />
        {SECTIONS.map(({ key, Cards }) => (
          <Cards key={key} />
        ))}
        <SettingsCard>
          <Row icon="logout" label={logOutLabel} danger onPress={askToLogOut} />
        </SettingsCard>
        <Text style={styles.footer}>{t('settings.footer')}</Text>
      </ScrollArea>
    </Screen>
  );
}

/**
 * The unused first parameter is there to reach `type`, which comes second.
 */
const useStyles = makeStyles((_c, type) => ({
  column: { gap: 22, padding: 16, paddingBottom: 48 },
  title: { ...type.title, paddingHorizontal: 4 },
  footer: { ...type.caption, textAlign: 'center' },
}));
