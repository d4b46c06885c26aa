/*
 * Draws a bordered panel. The caller's style comes last and wins over the defaults, which ListCard
 * uses to drop the side padding.
 */
import { View, type ViewProps } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';

export function Card({ style, ...props }: ViewProps) {
  const styles = useStyles();
  return <View {...props} style={[styles.card, style]} />;
}

const useStyles = makeStyles((c) => ({
  card: {
    gap: 12,
    padding: 18,
    borderRadius: 24,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
}));
