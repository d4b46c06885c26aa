import { Text } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { useLayout } from '@/ui/useLayout';

/** The title over the fields of a sign-in screen. */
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

/** Smaller where the longest word of a heading, in Tamil nine times as wide as high, would break. */
export const fittingSize = (fontSize: number, room: number): number =>
  Math.min(fontSize, room / 8.9);
