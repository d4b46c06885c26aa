import { useRoute } from 'expo-router';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Screen } from '@/ui/Screen';
import { TAB_META, type TabName } from './tabs';

/** A screen under the title of its tab; outside the tabs it also leads back. */
export function TabScreen({ tab, children }: { tab: TabName; children: ReactNode }) {
  const t = useT();
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const isTab = useRoute().name === tab;
  return (
    <Screen style={{ paddingTop: top }}>
      <View style={styles.header}>
        {!isTab && (
          <IconButton
            icon="back"
            label={t('common.back')}
            onPress={() => goBackOr(`/(tabs)/${tab}`)}
          />
        )}
        <Text role="heading" style={styles.title}>
          {t(TAB_META[tab].labelKey)}
        </Text>
      </View>
      {children}
    </Screen>
  );
}

const useStyles = makeStyles((_c, type) => ({
  header: {
    minHeight: 58,
    paddingTop: 14,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 20,
  },
  title: { ...type.title, flexShrink: 1 },
}));
