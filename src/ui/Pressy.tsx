import { type ComponentProps, useState } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { Motion } from '@/theme/tokens';
import { spring } from './motion/curves';
import { MotionPressable, transition } from './motion/Motion';

export interface PressyProps extends ComponentProps<typeof MotionPressable> {
  /** Scale while pressed. */
  scaleTo?: number;
  /** Laid over `style` while a pointer hovers. */
  hoverStyle?: StyleProp<ViewStyle>;
}

/** What can be pressed gives way under the finger. */
export function Pressy({ scaleTo = Motion.press, style, hoverStyle, ...props }: PressyProps) {
  const { c } = useTheme();
  const [isPressed, setPressed] = useState(false);
  const [isHovered, setHovered] = useState(false);

  return (
    <MotionPressable
      role="button"
      {...props}
      onPressIn={(event) => {
        setPressed(true);
        props.onPressIn?.(event);
      }}
      onPressOut={(event) => {
        setPressed(false);
        props.onPressOut?.(event);
      }}
      onHoverIn={(event) => {
        setHovered(true);
        props.onHoverIn?.(event);
      }}
      onHoverOut={(event) => {
        setHovered(false);
        props.onHoverOut?.(event);
      }}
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

const pressIn = transition(
  ['transform'],
  spring({ damping: 28, stiffness: 420, overshootClamping: true }),
);
const pressOut = transition(['transform'], spring(Motion.spring));
