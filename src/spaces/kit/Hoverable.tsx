import type { ComponentProps } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { MotionPressable } from '@/ui/motion/Motion';
import { usePointerState } from '@/ui/usePointerState';
import { spacesStyles } from './tokens';

export interface HoverableProps extends ComponentProps<typeof MotionPressable> {
  /** Laid over `style` under a pointer or a finger. An empty one leaves the look as it is. */
  hoverStyle?: StyleProp<ViewStyle>;
  /** Holds other controls, and so is no button itself. */
  container?: boolean;
}

/** Whatever can be pressed in spaces. The right mouse button does what a long press does. */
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
