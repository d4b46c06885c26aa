/*
 * A button for cards inside a message bubble. It takes its colours from the bubble through
 * `useInk`, or from the theme's accent when it is filled. Because it is built on `CardPressable`,
 * a long press on it still reaches the message.
 */
import { StyleSheet } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import type { PressyProps } from '@/ui/Pressy';
import { CardPressable, CardText } from './CardParts';
import { useInk } from './cardContext';

interface CardButtonProps extends PressyProps {
  label: string;
  /** Shown under the label. */
  count?: number;
  isFilled?: boolean;
}

/** A small button in its bubble's colours, where the usual buttons would be hard to read. */
export function CardButton({ label, count, isFilled, style, ...props }: CardButtonProps) {
  const { c } = useTheme();
  const { text, line, chip } = useInk();
  // Shared by the label and the count, which lie on the same background and need the same
  // contrast.
  const words = { color: isFilled ? c.onAccent : text, textAlign: 'center' } as const;
  // `style` comes last in the list, so a caller can override the button's own look, but a passed
  // `hoverStyle` is replaced. A count of 0 is shown, since only undefined hides it.
  return (
    <CardPressable
      {...props}
      hoverStyle={{ backgroundColor: isFilled ? c.accentHover : chip }}
      style={[
        styles.button,
        isFilled ? { borderColor: c.accent, backgroundColor: c.accent } : { borderColor: line },
        props.disabled && styles.off,
        style,
      ]}
    >
      <CardText kind="label" style={words}>
        {label}
      </CardText>
      {count !== undefined && (
        <CardText kind="name" style={words}>
          {count}
        </CardText>
      )}
    </CardPressable>
  );
}

const styles = StyleSheet.create({
  button: {
    flexGrow: 1,
    maxWidth: '100%',
    minHeight: 38,
    justifyContent: 'center',
    paddingVertical: 6,
    paddingHorizontal: 8,
    borderRadius: 12,
    borderWidth: 1,
  },
  off: { opacity: 0.5 },
});
