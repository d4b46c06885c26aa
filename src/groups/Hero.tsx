import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useGroupStyles } from '@/ui/list/useGroupStyles';

interface HeroProps {
  avatar: ReactNode;
  name: string;
  description: string | null;
  /** Pills below the description. */
  children: ReactNode;
}

/** The avatar, name and description at the top of a group, channel or community. */
export function Hero({ avatar, name, description, children }: HeroProps) {
  const styles = useGroupStyles();
  return (
    <View style={styles.hero}>
      {avatar}
      <Text role="heading" style={[styles.heroTitle, own.text]}>
        {name}
      </Text>
      {!!description && <Text style={[styles.heroSub, own.text]}>{description}</Text>}
      <View style={own.pills}>{children}</View>
    </View>
  );
}

const own = StyleSheet.create({
  // The full width makes long words break instead of running off the screen.
  text: { width: '100%' },
  pills: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: 8, marginTop: 4 },
});
