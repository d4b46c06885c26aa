/*
 * Fills the available space with the theme's background, with an optional grain that comes before
 * the content and so lies below it.
 */
import { View, type ViewProps } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { Grain } from './brand/Grain';

/** The background of a screen. */
export function Screen({
  style,
  children,
  grain = true,
  ...props
}: ViewProps & { grain?: boolean }) {
  const { c } = useTheme();
  return (
    <View {...props} style={[{ flex: 1, backgroundColor: c.bg }, style]}>
      {grain && <Grain />}
      {children}
    </View>
  );
}
