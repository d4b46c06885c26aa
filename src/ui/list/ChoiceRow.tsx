/*
 * Renders one option of a list, with the whole row as the press target. It keeps no state: the
 * parent passes `selected` and updates it after `onPress`, so it is also the parent that keeps
 * radio rows exclusive. The role decides both what screen readers are told and which mark ends the
 * row, a check mark or a circle with a dot.
 */
import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { CheckMark } from '../CheckMark';
import { Icon, type IconName } from '../icons/Icon';
import { zoomIn } from '../motion/entering';
import { MotionView } from '../motion/Motion';
import { Pressy } from '../Pressy';

interface ChoiceRowProps {
  /** With "checkbox", several rows can be chosen. */
  role?: 'radio' | 'checkbox';
  icon?: IconName;
  label: string;
  /**
   * Not part of the row's `aria-label`, which holds only the label.
   */
  description?: string;
  /**
   * The dot of a radio row is mounted only while this is true, so its zoom plays anew whenever the
   * row becomes selected.
   */
  selected: boolean;
  /**
   * Passed on even if the row is already selected, so a radio list must cope with the same choice
   * again.
   */
  onPress: () => void;
}

/** A row of a list of choices. */
export function ChoiceRow(props: ChoiceRowProps) {
  const { role = 'radio', icon, label, description, selected, onPress } = props;
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <Pressy
      role={role}
      aria-checked={selected}
      aria-label={label}
      onPress={onPress}
      scaleTo={0.985}
      hoverStyle={styles.hovered}
      style={styles.row}
    >
      {icon && <Icon name={icon} size={20} color={c.accentText} />}
      <View style={styles.texts}>
        <Text style={[styles.label, selected && styles.selectedLabel]}>{label}</Text>
        {description && <Text style={styles.description}>{description}</Text>}
      </View>
      {role === 'checkbox' ? (
        <CheckMark checked={selected} />
      ) : (
        <View style={[styles.circle, selected && styles.selectedCircle]}>
          {selected && <MotionView style={[styles.dot, zoomIn]} />}
        </View>
      )}
    </Pressy>
  );
}

/**
 * The dot has an even gap of 4 around it: 22 minus two borders of 1.5 leaves 19, and 19 - 11 = 8
 * for both sides.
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
