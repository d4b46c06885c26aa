/*
 * A square button that holds just an icon, with a badge over its top right corner. `Hoverable`
 * supplies the press, hover and disabled behaviour, while this component picks the colours for
 * active and danger.
 */
import { Badge } from './Badge';
import { Hoverable, type HoverableProps } from './Hoverable';
import { Ico, type IcoName } from './Ico';
import { spacesStyles, useS } from './tokens';

interface IconBtnProps extends Omit<HoverableProps, 'children'> {
  name: IcoName;
  /** The text for screen readers. */
  label: string;
  /** The size of the icon, not of the button. */
  size?: number;
  color?: string;
  active?: boolean;
  danger?: boolean;
  badge?: number;
}

export function IconBtn({
  name,
  label,
  size = 20,
  color,
  active,
  danger,
  badge,
  style,
  ...props
}: IconBtnProps) {
  const S = useS();
  const styles = useStyles();
  // Undefined is fine here, as `Ico` then uses its own default. With both `active` and `danger`
  // set, danger wins, for the icon as well as for the fill.
  const ink = active ? S.accentLight : color;

  // The hit slop of 6 on each side makes the button of 32 respond over 44. It can be overridden,
  // because `{...props}` follows it.
  return (
    <Hoverable
      aria-label={label}
      hitSlop={6}
      hoverStyle={{ backgroundColor: danger ? S.danger : S.field }}
      {...props}
      style={[styles.button, active && styles.active, danger && styles.danger, style]}
    >
      <Ico name={name} size={size} color={danger ? S.onDanger : ink} />
      <Badge count={badge} style={styles.badge} />
    </Hoverable>
  );
}

/**
 * The transparent border reserves its width, so the inner box keeps its size when `active` gives
 * the border a colour.
 */
const useStyles = spacesStyles((S) => ({
  button: {
    width: 32,
    height: 32,
    borderRadius: 8,
    borderWidth: 1,
    borderColor: 'transparent',
    alignItems: 'center',
    justifyContent: 'center',
  },
  active: { backgroundColor: S.active, borderColor: S.activeBorder },
  danger: { backgroundColor: S.dangerFill, borderColor: S.dangerFill },
  badge: {
    position: 'absolute',
    top: -4,
    right: -4,
    minWidth: 16,
    minHeight: 16,
    paddingHorizontal: 4,
  },
}));
