/*
 * Renders a pressable row with an icon tile, a label, and optionally a detail text and a check
 * mark. The tone picks the ink of the label, and `selected` feeds both `chosenState` and the check
 * mark. The row keeps no choice of its own, so its owner has to react in `onPress` and pass the
 * new `selected`.
 */
import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { chosenState } from './chosenState';
import { Icon, type IconName } from './icons/Icon';
import { Pressy } from './Pressy';

interface SheetRowProps {
  /**
   * Without an icon, the tile is still drawn empty, so that the labels of all rows line up.
   */
  icon?: IconName;
  label: string;
  onPress?: () => void;
  tone?: 'default' | 'brass' | 'ember' | 'muted';
  detail?: string;
  selected?: boolean;
}

/** One choice in a sheet. */
export function SheetRow({
  icon,
  label,
  onPress,
  tone = 'default',
  detail,
  selected,
}: SheetRowProps) {
  const { c } = useTheme();
  const styles = useStyles();
  // An `ember` row uses `c.danger` for both label and icon. In a `default` row they differ: the
  // label is `c.text`, and the icon is `c.accentText`.
  const ink = { default: c.text, brass: c.accentText, ember: c.danger, muted: c.muted }[tone];
  return (
    <Pressy
      onPress={onPress}
      aria-label={label}
      {...chosenState(selected)}
      scaleTo={0.98}
      hoverStyle={styles.hovered}
      style={styles.row}
    >
      <View style={[styles.tile, tone === 'ember' && styles.emberTile]}>
        {icon && <Icon name={icon} size={19} color={tone === 'default' ? c.accentText : ink} />}
      </View>
      <Text style={[styles.label, { color: ink }]}>{label}</Text>
      {detail && <Text style={styles.detail}>{detail}</Text>}
      {selected && <Icon name="check" size={18} color={c.accentText} />}
    </Pressy>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  row: {
    minHeight: 54,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingHorizontal: 6,
    borderRadius: 14,
    // The focus outline is inside the row, because a scroll view would cut it off outside.
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  tile: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: c.raised,
  },
  emberTile: { backgroundColor: c.dangerTint },
  // Otherwise the finger that opened the sheet would select a word if it is still down.
  label: { ...type.body, flex: 1, fontFamily: f.medium, userSelect: 'none' },
  detail: type.caption,
}));
