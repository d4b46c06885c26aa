/*
 * Shows a sign-in style button with a logo and a label in one row. Presses, hovering and the
 * disabled state are passed on to `Pressy`, and this code adds only the looks. The logo is drawn
 * as vector paths with fixed colours, while the border, the label and the hover background come
 * from the theme.
 */
import { Text } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { makeStyles } from '@/theme/ThemeProvider';
import { Pressy } from './Pressy';

interface GoogleButtonProps {
  label: string;
  onPress: () => void;
  /**
   * Passed to `Pressy` and also dims the whole button, logo included, to an opacity of 0.55.
   */
  disabled?: boolean;
}

export function GoogleButton({ label, onPress, disabled = false }: GoogleButtonProps) {
  const styles = useStyles();
  return (
    <Pressy
      onPress={onPress}
      disabled={disabled}
      aria-label={label}
      hoverStyle={styles.hovered}
      style={[styles.button, disabled && styles.off]}
    >
      <GoogleG />
      <Text numberOfLines={1} style={styles.label}>
        {label}
      </Text>
    </Pressy>
  );
}

/** The logo, which has the colours that its owner prescribes in every theme. */
function GoogleG() {
  // The order of the paths matters, because later ones are painted over earlier ones. The first
  // path fills the whole letter, and the other three cover parts of it with their own colours. The
  // coordinates are on a grid of 48 units, which is scaled down to 19.
  return (
    <Svg aria-hidden width={19} height={19} viewBox="0 0 48 48">
      <Path
        d="M43.6 20.1H42V20H24v8h11.3c-1.6 4.7-6.1 8-11.3 8-6.6 0-12-5.4-12-12s5.4-12 12-12c3.1 0 5.8 1.2 8 3l5.7-5.7C34 6.1 29.3 4 24 4 13 4 4 13 4 24s9 20 20 20 20-9 20-20c0-1.3-.1-2.7-.4-3.9z"
        fill="#FFC107"
      />
      <Path
        d="m6.3 14.7 6.6 4.8C14.7 15.1 19 12 24 12c3.1 0 5.8 1.2 8 3l5.7-5.7C34 6.1 29.3 4 24 4 16.3 4 9.7 8.3 6.3 14.7z"
        fill="#FF3D00"
      />
      <Path
        d="M24 44c5.2 0 9.9-2 13.4-5.2l-6.2-5.2C29.2 35.1 26.7 36 24 36c-5.2 0-9.6-3.3-11.3-7.9l-6.5 5C9.5 39.6 16.2 44 24 44z"
        fill="#4CAF50"
      />
      <Path
        d="M43.6 20.1H42V20H24v8h11.3c-.8 2.2-2.2 4.2-4.1 5.6l6.2 5.2C36.9 39.2 44 34 44 24c0-1.3-.1-2.7-.4-3.9z"
        fill="#1976D2"
      />
    </Svg>
  );
}

/**
 * In `label`, the size and colour must stay after the spread of `type.button` to override it.
 * `flexShrink` lets a long label be cut off at the end of its single line instead of running out
 * of the button.
 */
const useStyles = makeStyles((c, type) => ({
  button: {
    minHeight: 54,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    paddingHorizontal: 22,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: c.line2,
  },
  hovered: { backgroundColor: c.raised },
  off: { opacity: 0.55 },
  label: { ...type.button, flexShrink: 1, fontSize: 15.5, color: c.text },
}));
