/*
 * A titled button built on `Hoverable`, with an optional icon and a loading state. `kind` picks a
 * set of colours from `looks`, and the remaining props go through to `Hoverable`.
 */
import { Text } from 'react-native';
import { Spinner } from '@/ui/Spinner';
import { Hoverable, type HoverableProps } from './Hoverable';
import { Ico, type IcoName } from './Ico';
import { type SpacesTokens, spacesStyles, useS } from './tokens';

interface ButtonProps extends Omit<HoverableProps, 'children'> {
  title: string;
  /**
   * Derived from `looks`, so an entry added there becomes a valid kind.
   */
  kind?: keyof ReturnType<typeof looks>;
  icon?: IcoName;
  /**
   * Replaces the icon with a spinner, keeps the title, and disables the button so that the action
   * isn't started twice.
   */
  loading?: boolean;
  small?: boolean;
}

export function Button({
  title,
  kind = 'primary',
  icon,
  loading,
  disabled,
  small,
  style,
  ...props
}: ButtonProps) {
  const S = useS();
  const styles = useStyles();
  const { fill, ink, hover } = looks(S)[kind];

  // The order matters: a caller's `aria-label` in `props` replaces the title, but `disabled` comes
  // later so that loading still counts. The caller's `style` is last and can override the look.
  return (
    <Hoverable
      aria-label={title}
      {...props}
      disabled={disabled || loading}
      hoverStyle={{ backgroundColor: hover }}
      style={[
        styles.button,
        small && styles.small,
        kind === 'secondary' && styles.framed,
        { backgroundColor: fill },
        style,
      ]}
    >
      {loading ? (
        <Spinner size="small" color={ink} />
      ) : (
        icon && <Ico name={icon} size={small ? 15 : 18} color={ink} />
      )}
      <Text numberOfLines={1} style={[styles.title, small && styles.smallTitle, { color: ink }]}>
        {title}
      </Text>
    </Hoverable>
  );
}

/**
 * `fill` is the background, `ink` colours the title, icon and spinner, and `hover` replaces the
 * fill under the pointer.
 */
const looks = (S: SpacesTokens) => ({
  primary: { fill: S.accent, ink: S.onAccent, hover: S.accentDark },
  secondary: { fill: 'transparent', ink: S.text, hover: S.card },
  ghost: { fill: 'transparent', ink: S.text2, hover: S.hover },
  danger: { fill: S.dangerFill, ink: S.onDanger, hover: S.danger },
  success: { fill: S.mine, ink: S.onMine, hover: S.mine },
});

/**
 * All kinds have a border of 1, transparent unless framed, so a secondary button is as large as
 * the others.
 */
const useStyles = spacesStyles((S) => ({
  button: {
    minHeight: 38,
    maxWidth: '100%',
    paddingHorizontal: 16,
    borderRadius: 6,
    borderWidth: 1,
    borderColor: 'transparent',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    outlineOffset: 2,
  },
  small: { minHeight: 32, paddingHorizontal: 12 },
  framed: { borderColor: S.borderLight },
  title: { flexShrink: 1, fontSize: 14, fontWeight: '500' },
  smallTitle: { fontSize: 13, fontWeight: '500' },
}));
