/*
 * Draws a bordered box with rounded corners that clip its content, and the caller's style can
 * override any of its looks.
 */
import { View, type ViewProps } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';

export function Panel({ style, ...props }: ViewProps) {
  const styles = useStyles();
  return <View {...props} style={[styles.panel, style]} />;
}

const useStyles = makeStyles((c) => ({
  panel: {
    backgroundColor: c.panel,
    borderRadius: 22,
    borderWidth: 1,
    borderColor: c.line,
    paddingHorizontal: 18,
    overflow: 'hidden',
  },
}));
