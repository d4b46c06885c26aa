import { Children, type ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { Eyebrow } from '@/ui/Eyebrow';
import { Rise } from '@/ui/motion/Rise';
import { Panel } from '@/ui/Panel';

interface SettingsCardProps {
  title?: string;
  footer?: string;
  /** Position among cards that appear together. They appear one after another. */
  index?: number;
  /** Puts less space between the rows, for long lists of short choices. */
  dense?: boolean;
  /** The rows. Each has to be a separate child, because a line is drawn between children. */
  children: ReactNode;
}

export function SettingsCard({ title, footer, index, dense, children }: SettingsCardProps) {
  const styles = useStyles();
  return (
    <Rise index={index} style={styles.card}>
      {title && <Eyebrow style={styles.beside}>{title}</Eyebrow>}
      <Panel style={styles.panel}>
        {Children.map(Children.toArray(children), (row, position) => (
          <View style={[!dense && styles.roomy, position > 0 && styles.parted]}>{row}</View>
        ))}
      </Panel>
      {footer && <Text style={[styles.footer, styles.beside]}>{footer}</Text>}
    </Rise>
  );
}

const useStyles = makeStyles((c, type) => ({
  card: { gap: 8 },
  beside: { paddingHorizontal: 6 },
  panel: { paddingHorizontal: 0 },
  roomy: { paddingVertical: 4 },
  parted: { borderTopWidth: 1, borderColor: c.line },
  footer: type.caption,
}));
