/*
 * Draws a pressable row with a label, an optional description and a circle that is filled while
 * the row is selected. The row keeps no state: a press only calls `onPress`, and the circle
 * changes once the parent passes a new `selected`. The parent thus has to see to it that one row
 * at a time is chosen.
 */
import { Text, View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { zoomIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';

interface ChoiceRowProps {
  label: string;
  description?: string;
  selected: boolean;
  onPress: () => void;
}

/** One of several rows, of which one is chosen. */
export function ChoiceRow({ label, description, selected, onPress }: ChoiceRowProps) {
  const styles = useStyles();
  // The dot is mounted only while the row is selected, so its entering animation can run at each
  // new choice. The radio role and `aria-checked` tell a screen reader what the circle shows.
  return (
    <Pressy
      role="radio"
      aria-checked={selected}
      aria-label={label}
      onPress={onPress}
      scaleTo={0.985}
      hoverStyle={styles.hovered}
      style={styles.row}
    >
      <View style={styles.texts}>
        <Text style={[styles.label, selected && styles.selectedLabel]}>{label}</Text>
        {description && <Text style={styles.description}>{description}</Text>}
      </View>
      <View style={[styles.circle, selected && styles.selectedCircle]}>
        {selected && <MotionView style={[styles.dot, zoomIn]} />}
      </View>
    </Pressy>
  );
}

/**
 * Each radius is half the size, which makes circle and dot round. The border of 1.5 leaves 19 of
 * the circle's 22, so the dot of 11 has 4 free on each side.
 */
const useStyles = makeStyles((c, type, f) => ({
  row: {
    minHeight: 50,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 20,
    paddingVertical: 10,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  texts: { flex: 1, gap: 2 },
  label: { ...type.body, fontFamily: f.medium },
  selectedLabel: { fontFamily: f.semibold },
  description: type.caption,
  circle: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 11,
    borderWidth: 1.5,
    borderColor: c.line3,
  },
  selectedCircle: { borderColor: c.accent },
  dot: { width: 11, height: 11, borderRadius: 5.5, backgroundColor: c.accent },
}));
