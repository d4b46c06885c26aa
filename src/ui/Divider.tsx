/*
 * Draws a horizontal line one unit high in the theme's line colour.
 */
import { View } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';

export function Divider({ inset = 0 }: { inset?: number }) {
  const { c } = useTheme();
  return <View style={{ height: 1, marginLeft: inset, backgroundColor: c.line }} />;
}
