/*
 * Draws a tile with an icon, a title and a short text, which runs onPress when pressed. Tiles are
 * made to stand side by side in a row and share its width equally.
 */
import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { Rise } from '@/ui/motion/Rise';
import { Pressy } from '@/ui/Pressy';
import { useLayout } from '@/ui/useLayout';

interface QuickActionProps {
  icon: IconName;
  title: string;
  body: string;
  onPress: () => void;
  /**
   * Position among the tiles, handed to Rise for its entrance.
   */
  index: number;
}

export function QuickAction({ icon, title, body, onPress, index }: QuickActionProps) {
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  // The outer element takes the share of the row, and the pressable tile inside fills it. On a
  // wide window the icon moves from above the texts to beside them.
  return (
    <Rise index={index} style={styles.place}>
      <Pressy
        aria-label={title}
        onPress={onPress}
        hoverStyle={styles.hovered}
        style={[styles.tile, isWide && styles.wideTile]}
      >
        <View style={styles.icon}>
          <Icon name={icon} size={20} color={c.accentText} />
        </View>
        <View style={styles.texts}>
          <Text style={styles.title}>{title}</Text>
          <Text style={styles.body}>{body}</Text>
        </View>
      </Pressy>
    </Rise>
  );
}

/**
 * The tile grows to the height of its place, so two tiles in a row end at the same line even if
 * one text is longer. The texts may shrink, so that they wrap beside the icon.
 */
const useStyles = makeStyles((c, type) => ({
  place: { flex: 1 },
  tile: {
    flexGrow: 1,
    gap: 10,
    padding: 14,
    borderRadius: 20,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  wideTile: { flexDirection: 'row', alignItems: 'center', gap: 13 },
  hovered: { backgroundColor: c.raised },
  icon: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 13,
    backgroundColor: c.accentTint,
  },
  texts: { flexShrink: 1, gap: 2 },
  title: type.name,
  body: type.caption,
}));
