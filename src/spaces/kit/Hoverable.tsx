import type { ComponentProps } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { MotionPressable } from '@/ui/motion/Motion';
import { usePointerState } from '@/ui/usePointerState';
import { spacesStyles } from './tokens';

export interface HoverableProps extends ComponentProps<typeof MotionPressable> {
  /** Added to `style` while hovered or pressed. An empty one keeps the look unchanged. */
  hoverStyle?: StyleProp<ViewStyle>;
  /** Contains other controls, so it has no button role itself. */
  container?: boolean;
}

/**
 * The base of everything that can be pressed in spaces. A right click does the same as a long
 * press.
 */
export function Hoverable({ style, hoverStyle, container, ...props }: HoverableProps) {
  const styles = useStyles();
  const { isPressed, isHovered, listeners } = usePointerState(props);

  return (
    <MotionPressable
      role={container ? undefined : 'button'}
      delayLongPress={350}
      {...props}
      {...listeners}
      style={[
        styles.focus,
        style,
        props.disabled ? styles.off : (isHovered || isPressed) && (hoverStyle ?? styles.hover),
      ]}
    />
  );
}

const useStyles = spacesStyles((S) => ({
  focus: { outlineColor: S.accentLight, outlineOffset: -1 },
  hover: { backgroundColor: S.hover },
  off: { opacity: 0.45 },
}));
