/*
 * A row with a title and an optional description beside a drawn switch. It keeps no state: a press
 * passes the opposite of `value` to `onChange`, and the thumb moves once the owner passes the new
 * `value` back.
 */
import { Text, View } from 'react-native';
import { cubicOut } from '@/ui/motion/curves';
import { MotionView, transition } from '@/ui/motion/Motion';
import { Hoverable } from './Hoverable';
import { spacesStyles } from './tokens';

interface ToggleRowProps {
  title: string;
  description?: string;
  value: boolean;
  onChange: (value: boolean) => void;
  disabled?: boolean;
  /**
   * Colours the title only. The track looks the same as in other rows.
   */
  danger?: boolean;
}

/** The whole row is the switch. */
export function ToggleRow({
  title,
  description,
  value,
  onChange,
  disabled,
  danger,
}: ToggleRowProps) {
  const styles = useStyles();

  // This `role` replaces the button role that `Hoverable` sets by default. The track and thumb
  // have no handlers of their own, and screen readers get the state from `aria-checked`.
  return (
    <Hoverable
      role="switch"
      aria-checked={value}
      aria-label={title}
      disabled={disabled}
      onPress={() => onChange(!value)}
      style={styles.row}
    >
      <View style={styles.texts}>
        <Text style={[styles.title, danger && styles.danger]}>{title}</Text>
        {description ? <Text style={styles.description}>{description}</Text> : null}
      </View>
      <MotionView style={[styles.track, value && styles.on, glide]}>
        <MotionView
          style={[styles.thumb, { transform: [{ translateX: value ? 16 : 0 }] }, glide]}
        />
      </MotionView>
    </Hoverable>
  );
}

/**
 * Shared by both parts: the track animates its background while the thumb animates its position.
 * The track's border colour isn't listed, so it isn't part of this transition.
 */
const glide = transition(['backgroundColor', 'transform'], { duration: 140, curve: cubicOut });

/**
 * The track's width of 40, less a border of 1 and a padding of 2 on each side, leaves 34. The
 * thumb takes 18, so it can travel 16, the `translateX` used above. Change these numbers together.
 */
const useStyles = spacesStyles((S) => ({
  // The highlight is wider than the text, which stays aligned with the text above the row.
  row: {
    marginHorizontal: -8,
    paddingHorizontal: 8,
    paddingVertical: 10,
    borderRadius: 6,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
  texts: { flex: 1, gap: 2 },
  title: { color: S.text, fontSize: 15, fontWeight: '500' },
  danger: { color: S.danger },
  description: { color: S.text3, fontSize: 12.5 },
  track: {
    width: 40,
    height: 24,
    padding: 2,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: S.borderLight,
    backgroundColor: S.field,
  },
  on: { backgroundColor: S.success, borderColor: S.success },
  thumb: {
    width: 18,
    height: 18,
    borderRadius: 9,
    backgroundColor: '#FFFFFF',
    boxShadow: '0 1px 2px rgba(0,0,0,0.3)',
  },
}));
