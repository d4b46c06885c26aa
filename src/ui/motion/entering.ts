/*
 * Holds the shared entrance styles, built once when the module loads and played when a
 * `MotionView` with one of them appears. Each ends at the view's normal state, because the last
 * frame isn't held and the view then falls back to its own style.
 */
import { Motion } from '@/theme/tokens';
import { cubicOut } from './curves';
import { animation } from './Motion';

/** Animations for views that appear. `startingAfter` and `lasting` change their timing. */

export const fadeIn = animation(
  { from: { opacity: 0 }, to: { opacity: 1 } },
  { duration: 200, curve: cubicOut },
);

export const riseIn = animation(
  {
    from: { opacity: 0, transform: 'translateY(16px)' },
    to: { opacity: 1, transform: 'translateY(0)' },
  },
  { duration: 260, curve: cubicOut },
);

export const zoomIn = animation(
  {
    from: { opacity: 0, transform: 'scale(0.6)' },
    to: { opacity: 1, transform: 'scale(1)' },
  },
  { duration: 200, curve: cubicOut },
);

/**
 * The percentages refer to the view's own height, so it starts exactly one height below its place,
 * whatever its size.
 */
export const slideUp = animation(
  { from: { transform: 'translateY(100%)' }, to: { transform: 'translateY(0%)' } },
  { duration: Motion.normal, curve: cubicOut },
);
