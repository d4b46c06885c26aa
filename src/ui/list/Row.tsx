/*
 * Lays out a general list row: leading content, a label with an optional sublabel, and something
 * at the end. `onPress` decides what the row is. With it, the whole row is one press target;
 * without it, the row is a plain view, and a control in `right`, such as the switch of
 * `ToggleRow`, takes the presses itself.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '../icons/Icon';
import { Pressy } from '../Pressy';

export interface RowProps {
  icon?: IconName;
  /** Shown instead of an icon, for example an avatar. */
  left?: ReactNode;
  label: string;
  sublabel?: string;
  sublabelColor?: string;
  /** Shown instead of the chevron. */
  right?: ReactNode;
  /**
   * Also brings the chevron, unless `right` is given or the row is marked as `danger`.
   */
  onPress?: () => void;
  danger?: boolean;
  /**
   * Dims the row in both forms, but blocks presses only on the row itself. A control in `right`
   * has to be disabled separately, as `ToggleRow` does.
   */
  disabled?: boolean;
}

export function Row(props: RowProps) {
  // `right` is tested with `??`, so null or undefined gives way to the chevron, while `false`
  // leaves the end of the row empty.
  const { icon, left, label, sublabel, sublabelColor, right, onPress, danger, disabled } = props;
  const { c } = useTheme();
  const styles = useStyles();
  const content = (
    <>
      {left}
      {icon && (
        <View style={[styles.tile, danger && styles.dangerTile]}>
          <Icon name={icon} size={18} color={danger ? c.danger : c.accentText} />
        </View>
      )}
      <View style={styles.texts}>
        <Text numberOfLines={3} style={[styles.label, danger && styles.dangerLabel]}>
          {label}
        </Text>
        {!!sublabel && (
          <Text style={[styles.sublabel, { color: sublabelColor ?? c.muted }]}>{sublabel}</Text>
        )}
      </View>
      {right ?? (onPress && !danger && <Icon name="forwardChevron" size={17} color={c.faint} />)}
    </>
  );
  const style = [styles.row, disabled && styles.off];

  if (!onPress) return <View style={style}>{content}</View>;
  return (
    <Pressy
      onPress={onPress}
      disabled={disabled}
      aria-label={label}
      scaleTo={0.985}
      hoverStyle={styles.hovered}
      style={style}
    >
      {content}
    </Pressy>
  );
}

/**
 * The margin of 8 and the padding of 12 add up to 20, so the content lines up with the titles of
 * `SectionHeader`.
 */
const useStyles = makeStyles((c, type, f) => ({
  row: {
    minHeight: 58,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 13,
    marginHorizontal: 8,
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderRadius: 16,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  off: { opacity: 0.5 },
  tile: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: c.raised,
  },
  dangerTile: { backgroundColor: c.dangerTint },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  label: { ...type.body, fontFamily: f.medium, fontSize: 15.5 },
  dangerLabel: { color: c.danger },
  sublabel: type.caption,
}));
