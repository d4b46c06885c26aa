import { useState } from 'react';
import { quadInOut } from './curves';
import { animation } from './Motion';

/** `shake()` shakes the `MotionView` that has `style`, to show that what was entered is wrong. */
export function useShake() {
  const [count, setCount] = useState(0);
  const style = count === 0 ? undefined : SHAKES[count % SHAKES.length];
  return { style, shake: () => setCount((before) => before + 1) };
}

/** Four quick moves, which then fade out like a spring. */
const shakeFrom = (start: number) =>
  animation(
    {
      '0%': { transform: `translateX(${start}px)` },
      '5%': { transform: 'translateX(10px)' },
      '10%': { transform: 'translateX(-10px)' },
      '15%': { transform: 'translateX(8px)' },
      '20%': { transform: 'translateX(-8px)' },
      '39%': { transform: 'translateX(3.8px)' },
      '57%': { transform: 'translateX(-1.8px)' },
      '76%': { transform: 'translateX(0.9px)' },
      '100%': { transform: 'translateX(0)' },
    },
    { duration: 1000, curve: quadInOut },
  );

// An animation starts again only if it differs from the last one, so use two in turn.
const SHAKES = [shakeFrom(0), shakeFrom(0.01)];
