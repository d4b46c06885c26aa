import type { BottomTabBarProps } from 'expo-router/js-tabs';
import { View } from 'react-native';
import { useTotalUnread } from '@/messages/list/chatsStore';
import { ThemeGradient } from '@/theme/ThemeGradient';
import { makeStyles } from '@/theme/ThemeProvider';
import { Rail } from './Rail';
import { BottomItem } from './TabItem';
import { TAB_NAMES, type TabName } from './tabs';

/** The app's sections, along the bottom edge or on the left of a wide window. */
export function HaluTabBar({
  state,
  emitter,
  navigateToTab,
  insets,
  wide,
}: BottomTabBarProps & { wide: boolean }) {
  const styles = useStyles();
  const unread = useTotalUnread();
  const active = state.routes[state.index]?.name as TabName;

  function open(tab: TabName) {
    const route = state.routes.find(({ name }) => name === tab);
    if (!route) return;
    const press = emitter.emit({ type: 'tabPress', target: route.key, canPreventDefault: true });
    if (tab !== active && !press.defaultPrevented) navigateToTab(route.key);
  }

  if (wide) return <Rail active={active} onOpen={open} />;
  return (
    <View style={[styles.bar, { paddingBottom: Math.max(insets.bottom, 10) }]}>
      <ThemeGradient style={styles.strip} />
      <View role="tablist" style={styles.items}>
        {TAB_NAMES.map((tab) => (
          <BottomItem
            key={tab}
            name={tab}
            focused={tab === active}
            badge={tab === 'chats' ? unread : 0}
            onPress={() => open(tab)}
          />
        ))}
      </View>
    </View>
  );
}

const useStyles = makeStyles((c) => ({
  bar: { borderTopWidth: 1, borderColor: c.line, backgroundColor: c.bg },
  items: { flexDirection: 'row' },
  strip: { position: 'absolute', top: -1, left: 0, right: 0, height: 2 },
}));
