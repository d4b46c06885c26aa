import { Text, type TextProps } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';

/** The small heading above a section. */
export function Eyebrow({ style, children, ...props }: TextProps) {
  const { type, f } = useTheme();
  // Indian scripts have no capitals, and their fonts draw Latin capitals too wide here.
  const isUpper = f.script === 'latin' && typeof children === 'string';
  return (
    <Text role="heading" {...props} style={[type.eyebrow, style]}>
      {isUpper ? children.toUpperCase() : children}
    </Text>
  );
}
