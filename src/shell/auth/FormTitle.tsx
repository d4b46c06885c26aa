import { Text } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { useLayout } from '@/ui/useLayout';

/** The heading above the fields of a sign-in screen. */
export function FormTitle({ children }: { children: string }) {
  const { type, f } = useTheme();
  const { isWide, width } = useLayout();
  const fontSize = fittingSize(34, isWide ? Math.min(420, width / 2 - 96) : width - 48);
  const lineHeight = fontSize * (f.script === 'latin' ? 1.15 : 1.45);
  return (
    <Text role="heading" style={[type.title, { fontSize, lineHeight }]}>
      {children}
    </Text>
  );
}

/**
 * Reduces a heading's font size so that its longest word fits into one line. That word is in Tamil,
 * and nine times as wide as its font size.
 */
export const fittingSize = (fontSize: number, room: number): number =>
  Math.min(fontSize, room / 8.9);
