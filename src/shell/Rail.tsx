import { router } from 'expo-router';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { useTotalUnread } from '@/messages/list/chatsStore';
import { ThemeGradient } from '@/theme/ThemeGradient';
import { makeStyles } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { HaluMark } from '@/ui/brand/HaluMark';
import { Pressy } from '@/ui/Pressy';
import { ScrollArea } from '@/ui/ScrollArea';
import { RailItem } from './TabItem';
import { TAB_NAMES, type TabName } from './tabs';

interface RailProps {
  active: TabName;
  onOpen: (tab: TabName) => void;
}

/** The sections along the left edge of a wide window. */
export function Rail({ active, onOpen }: RailProps) {
  const t = useT();
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const unread = useTotalUnread();
  const name = useAuthStore((state) => state.user?.displayName);

  return (
    <View style={styles.rail}>
      <ScrollArea
        contentContainerStyle={[
          styles.column,
          { paddingTop: top + 18, paddingBottom: bottom + 18 },
        ]}
      >
        <HaluMark size={40} />
        <View role="tablist" style={styles.items}>
          {TAB_NAMES.map((tab) => (
            <RailItem
              key={tab}
              name={tab}
              focused={tab === active}
              badge={tab === 'chats' ? unread : 0}
              onPress={() => onOpen(tab)}
            />
          ))}
        </View>
        <Pressy
          aria-label={t('tabs.profile')}
          onPress={() => router.dismissTo('/(tabs)/settings')}
          scaleTo={0.92}
          style={styles.profile}
        >
          <Avatar name={name || '?'} size={40} ring />
        </Pressy>
      </ScrollArea>
      <ThemeGradient direction="vertical" style={styles.strip} />
    </View>
  );
}

/**
 * The same rail, beside screens outside the tabs. It closes those screens. `navigate` would instead
 * move the tabs on top of them, and a chat that was open in the tabs would start at its oldest
 * message.
 */
export function AppRail({ active }: { active: TabName }) {
  return <Rail active={active} onOpen={(tab) => router.dismissTo(`/(tabs)/${tab}`)} />;
}

const useStyles = makeStyles((c) => ({
  rail: { borderRightWidth: 1, borderColor: c.line, backgroundColor: c.bg },
  column: { width: 80, flexGrow: 1, alignItems: 'center', gap: 18 },
  items: { flex: 1, alignSelf: 'stretch', gap: 8 },
  profile: { borderRadius: 23 },
  strip: { position: 'absolute', top: 0, bottom: 0, right: -1, width: 2 },
}));
