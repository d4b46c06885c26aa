/*
 * A small pill that can be pressed and shows whether it is chosen; the caller holds that state and
 * passes it as `active`.
 */
import { Text } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { chosenState } from './chosenState';
import { Pressy } from './Pressy';

interface ChipProps {
  label: string;
  active?: boolean;
  onPress?: () => void;
}

export function Chip({ label, active, onPress }: ChipProps) {
  const styles = useStyles();
  // An active chip gets no hover style, which would replace its border colour. The `hitSlop` of 7
  // extends the height of 32 to 46 for touches.
  return (
    <Pressy
      onPress={onPress}
      {...chosenState(active)}
      scaleTo={0.94}
      hitSlop={7}
      hoverStyle={!active && styles.hovered}
      style={[styles.chip, active && styles.active]}
    >
      <Text style={[styles.label, active && styles.activeLabel]}>{label}</Text>
    </Pressy>
  );
}

const useStyles = makeStyles((c, _type, f) => ({
  chip: {
    minHeight: 32,
    justifyContent: 'center',
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: 9999,
    borderWidth: 1,
    borderColor: c.line2,
  },
  hovered: { borderColor: c.line3 },
  active: { backgroundColor: c.text, borderColor: c.text },
  label: { fontFamily: f.medium, fontSize: 13, color: c.muted },
  activeLabel: { color: c.bg },
}));
