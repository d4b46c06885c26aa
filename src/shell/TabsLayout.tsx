import { Tabs } from 'expo-router/js-tabs';
import { useT } from '@/i18n/translate';
import { walksHistory } from '@/platform/system/page';
import { useLayout } from '@/ui/useLayout';
import { FetchedScreen } from './FetchedScreen';
import { HaluTabBar } from './TabBar';
import { TAB_META, TAB_NAMES } from './tabs';

export function TabsLayout() {
  const t = useT();
  const { isWide } = useLayout();
  return (
    <Tabs
      backBehavior={walksHistory ? 'fullHistory' : 'firstRoute'}
      screenLayout={({ route, children }) => (
        <FetchedScreen route={`(tabs)/${route.name}`}>{children}</FetchedScreen>
      )}
      screenOptions={{
        headerShown: false,
        animation: 'fade',
        tabBarPosition: isWide ? 'left' : 'bottom',
      }}
      tabBar={(props) =>
        // Spaces have their own rail.
        props.state.routes[props.state.index]?.name !== 'spaces' && (
          <HaluTabBar {...props} wide={isWide} />
        )
      }
    >
      {TAB_NAMES.map((name) => (
        <Tabs.Screen key={name} name={name} options={{ title: t(TAB_META[name].labelKey) }} />
      ))}
    </Tabs>
  );
}
