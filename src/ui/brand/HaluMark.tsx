/*
 * Draws a tick on a rounded square, which is filled with the theme's gradient or, if there is
 * none, with the accent. The tick is a single dash, and useHiddenLength moves its offset from
 * TICK_LENGTH to 0 to reveal it.
 */
import { useEffect, useId, useState } from 'react';
import { Easing } from 'react-native';
import Svg, { Defs, LinearGradient, Path, Rect, Stop } from 'react-native-svg';
import { useTheme } from '@/theme/ThemeProvider';
import { useReducedMotion } from '../motion/engine';

interface HaluMarkProps {
  size?: number;
  /** Draws the tick when the mark is first shown. */
  animate?: boolean;
}

export function HaluMark({ size = 40, animate = false }: HaluMarkProps) {
  const id = useId();
  const { gradient, accent, onAccent } = useTheme().c;
  const hidden = useHiddenLength(animate);

  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 32 32">
      {gradient && (
        <Defs>
          <LinearGradient id={id} x1="0%" y1="0%" x2="100%" y2="100%">
            {gradient.map((color, i) => {
              // Three colours land at 0, 0.5 and 1. The lower limit of 1 avoids dividing by zero
              // for a single colour.
              const offset = i / Math.max(1, gradient.length - 1);
              return <Stop key={offset} offset={offset} stopColor={color} />;
            })}
          </LinearGradient>
        </Defs>
      )}
      <Rect width={32} height={32} rx={10} fill={gradient ? `url(#${id})` : accent} />
      <Path
        d="M9 11.5 15 21 23.5 8"
        fill="none"
        stroke={gradient ? '#FFFFFF' : onAccent}
        strokeWidth={3}
        strokeLinecap="round"
        strokeLinejoin="round"
        strokeDasharray={TICK_LENGTH}
        strokeDashoffset={hidden}
      />
    </Svg>
  );
}

/** A little more than the length of the tick. */
const TICK_LENGTH = 28;
const ease = Easing.bezier(0.6, 0, 0.2, 1);

/** Returns the length of the tick that is still hidden. */
function useHiddenLength(animate: boolean): number {
  const isStill = useReducedMotion();
  // Decided once, at the first render, so a later change of either value neither restarts nor
  // stops the drawing.
  const [draws] = useState(animate && !isStill);
  // The strokes measure about 11.2 and 15.5, so an offset of 28 hides both.
  const [hidden, setHidden] = useState(draws ? TICK_LENGTH : 0);

  useEffect(() => {
    if (!draws) return;
    let start: number | undefined;
    const step = (now: number) => {
      // The start lies 450 ms after the first frame. Until then the time is negative and clamped
      // to 0.
      start ??= now + 450;
      const time = Math.min(1, Math.max(0, (now - start) / 800));
      setHidden(TICK_LENGTH * (1 - ease(time)));
      if (time < 1) frame = requestAnimationFrame(step);
    };
    // Each step stores its next request here, so that unmounting cancels the latest one.
    let frame = requestAnimationFrame(step);
    return () => cancelAnimationFrame(frame);
  }, [draws]);

  return hidden;
}
