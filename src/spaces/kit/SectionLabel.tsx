/*
 * Draws a small, faint caption whose colours and sizes a caller can override through `style`, as
 * `Field` does.
 */
import { Text, type TextProps } from 'react-native';
import { spacesStyles } from './tokens';

export function SectionLabel({ style, ...props }: TextProps) {
  const styles = useStyles();
  return <Text {...props} style={[styles.label, style]} />;
}

/**
 * Only Latin text is put in capitals.
 */
const useStyles = spacesStyles((S) => ({
  label: {
    color: S.text3,
    fontSize: 12,
    fontWeight: '700',
    letterSpacing: 0.3,
    textTransform: S.font.script === 'latin' ? 'uppercase' : 'none',
  },
}));
