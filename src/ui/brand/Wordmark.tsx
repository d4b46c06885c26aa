/*
 * Sets the name as ordinary text. The letter spacing grows with the size, -1.26 at 28, so the
 * proportions stay the same.
 */
import { Text } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { Fonts } from '@/theme/typeScale';

/** The app's name, in Latin letters in every language. */
export function Wordmark({ size = 28, color }: { size?: number; color?: string }) {
  const { c } = useTheme();
  return (
    <Text
      style={{
        fontFamily: Fonts.displayHeavy,
        fontSize: size,
        letterSpacing: -0.045 * size,
        color: color ?? c.text,
      }}
    >
      halu
    </Text>
  );
}
