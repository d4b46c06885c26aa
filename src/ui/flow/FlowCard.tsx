/*
 * Stacks an icon on a coloured tile, a heading, an optional text and the children in a centred
 * Card, which Pop wraps. The tone colours only the icon and its tile.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '../icons/Icon';
import { Pop } from '../motion/Pop';
import { coloursOfTone, type Tone } from '../tones';
import { Card } from './Card';

interface FlowCardProps {
  icon: IconName;
  tone?: Tone;
  title: string;
  /**
   * An empty text counts as none, so it leaves no extra gap.
   */
  body?: string;
  /** For example progress, captions and buttons. */
  children?: ReactNode;
}

/** Shows the current state of a procedure, such as a backup. */
export function FlowCard({ icon, tone = 'info', title, body, children }: FlowCardProps) {
  const { tint, ink } = coloursOfTone(useTheme().c, tone);
  const styles = useStyles();
  return (
    <Pop>
      <Card style={styles.card}>
        <View style={[styles.tile, { backgroundColor: tint }]}>
          <Icon name={icon} size={30} color={ink} />
        </View>
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
        {!!body && <Text style={styles.body}>{body}</Text>}
        {children}
      </Card>
    </Pop>
  );
}

/**
 * The card entry is laid over the defaults of Card: the gap becomes 14 and the vertical padding
 * 26, while the side padding stays at 18.
 */
const useStyles = makeStyles((_c, type) => ({
  card: { alignItems: 'center', gap: 14, paddingVertical: 26 },
  tile: { width: 72, height: 72, alignItems: 'center', justifyContent: 'center', borderRadius: 24 },
  title: { ...type.h2, textAlign: 'center' },
  body: { ...type.bodyMuted, textAlign: 'center' },
}));
