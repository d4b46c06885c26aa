/*
 * Tracks the pointer and turns its state into styles: smaller while pressed, with `hoverStyle`
 * while hovered. Each direction of the press has its own spring.
 */
import type { ComponentProps } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { Motion } from '@/theme/tokens';
import { spring } from './motion/curves';
import { MotionPressable, transition } from './motion/Motion';
import { usePointerState } from './usePointerState';

export interface PressyProps extends ComponentProps<typeof MotionPressable> {
  /** Scale while pressed. */
  scaleTo?: number;
  /** Added to `style` while a pointer hovers over it. */
  hoverStyle?: StyleProp<ViewStyle>;
}

/** A pressable that shrinks a little while it is pressed. */
export function Pressy({ scaleTo = Motion.press, style, hoverStyle, ...props }: PressyProps) {
  const { c } = useTheme();
  const { isPressed, isHovered, listeners } = usePointerState(props);

  // The order matters twice. `role` can be replaced by a caller, but `listeners` replace handlers
  // of the same name in `props`. In the style, `transform` is last, so one passed in `style` has
  // no effect.
  return (
    <MotionPressable
      role="button"
      {...props}
      {...listeners}
      style={[
        { outlineColor: c.accentText, outlineOffset: 2 },
        style,
        isHovered && hoverStyle,
        isPressed ? pressIn : pressOut,
        { transform: [{ scale: isPressed ? scaleTo : 1 }] },
      ]}
    />
  );
}

/**
 * The clamping stops this spring at `scaleTo` instead of letting it shrink further and swing back.
 */
const pressIn = transition(
  ['transform'],
  spring({ damping: 28, stiffness: 420, overshootClamping: true }),
);
const pressOut = transition(['transform'], spring(Motion.spring));
