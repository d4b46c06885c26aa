import { type ComponentRef, type ReactNode, useRef } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Screen } from './Screen';
import { useKeyboardOverlap } from './useKeyboardOverlap';

/** A whole screen whose content is not covered by the system's bars or the keyboard. */
export function Page({ children }: { children: ReactNode }) {
  const { top, bottom } = useSafeAreaInsets();
  const body = useRef<ComponentRef<typeof View>>(null);
  const overlap = useKeyboardOverlap(body);
  return (
    <Screen style={{ paddingTop: top }}>
      <View ref={body} collapsable={false} style={{ flex: 1, paddingBottom: overlap || bottom }}>
        {children}
      </View>
    </Screen>
  );
}
