import { DarkTheme, DefaultTheme, Stack, ThemeProvider } from 'expo-router';
import { StatusBar } from 'expo-status-bar';
import { lazy, Suspense } from 'react';
import { View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useTheme } from '@/theme/ThemeProvider';
import { useLayout } from '@/ui/useLayout';
import { useSideInsets } from '@/ui/useSideInsets';
import { AccountGuard } from './AccountGuard';
import { accountCode } from './accountCode';
import { FetchedScreen } from './FetchedScreen';

const ScreenRail = lazy(async () => ({ default: (await accountCode.rail()).ScreenRail }));

/** All screens in the theme's colours. Screens that belong to a tab have the rail beside them. */
export function ThemedStack() {
  const { c, isDark } = useTheme();
  const { isWide } = useLayout();
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const sides = useSideInsets();

  const base = isDark ? DarkTheme : DefaultTheme;
  const colors = {
    primary: c.accent,
    notification: c.accent,
    background: c.bg,
    card: c.bg,
    text: c.text,
    border: c.line,
  };

  return (
    <ThemeProvider value={{ ...base, colors }}>
      <StatusBar style={isDark ? 'light' : 'dark'} />
      <View style={[{ flex: 1, flexDirection: 'row', backgroundColor: c.bg }, sides]}>
        <Suspense>{isAuthenticated && <ScreenRail />}</Suspense>
        <Stack
          screenLayout={({ route, children }) => (
            <AccountGuard route={route}>
              <FetchedScreen route={route.name}>{children}</FetchedScreen>
            </AccountGuard>
          )}
          screenOptions={{
            headerShown: false,
            contentStyle: { backgroundColor: c.bg },
            animation: 'slide_from_right',
            animationDuration: 280,
          }}
        >
          <Stack.Screen name="index" options={{ animation: 'none' }} />
          <Stack.Screen name="splash" options={{ animation: 'none' }} />
          <Stack.Screen name="(auth)" options={{ animation: 'fade' }} />
          {/* There is only one set of tabs, so that going back to it shows it unchanged. */}
          <Stack.Screen name="(tabs)" options={{ animation: 'fade' }} dangerouslySingular />
          {/* In a wide window, this screen only passes the chat on to the tabs. */}
          <Stack.Screen
            name="chat/[id]"
            options={{ animation: isWide ? 'none' : 'slide_from_right' }}
          />
          {/* There is only one call at a time, so one screen is enough. */}
          <Stack.Screen
            name="call/[id]"
            dangerouslySingular={() => 'call'}
            options={{
              animation: 'fade_from_bottom',
              contentStyle: { backgroundColor: c.stage },
            }}
          />
          <Stack.Screen name="new-group" options={{ animation: 'slide_from_bottom' }} />
          <Stack.Screen
            name="stories/new"
            options={{ animation: 'slide_from_bottom', presentation: 'fullScreenModal' }}
          />
          <Stack.Screen
            name="stories/[userId]"
            options={{ animation: 'fade', presentation: 'fullScreenModal', gestureEnabled: false }}
          />
          <Stack.Screen name="space/create" options={{ animation: 'slide_from_bottom' }} />
          <Stack.Screen name="space/discover" options={{ animation: 'slide_from_bottom' }} />
          <Stack.Screen name="space/preferences" options={{ animation: 'fade_from_bottom' }} />
          <Stack.Screen
            name="media-viewer"
            options={{
              animation: 'fade',
              presentation: 'fullScreenModal',
              contentStyle: { backgroundColor: c.black },
            }}
          />
        </Stack>
      </View>
    </ThemeProvider>
  );
}
