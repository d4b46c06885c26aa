/** Sizes in points and times in milliseconds that all themes share. */

export const Motion = {
  spring: { damping: 26, stiffness: 260, mass: 0.9, overshootClamping: true },
  softSpring: { damping: 28, stiffness: 200, overshootClamping: true },
  /** Scale of a pressed control. */
  press: 0.97,
  fast: 160,
  normal: 220,
  slow: 420,
  /** Delay per position when the items of a list enter one after another. */
  stagger: 40,
} as const;

export const Spacing = {
  xs: 4,
  sm: 8,
  md: 12,
  base: 16,
  lg: 20,
  xl: 24,
  '2xl': 32,
  '3xl': 40,
  '4xl': 48,
  '5xl': 64,
} as const;

export const BorderRadius = {
  sm: 6,
  md: 10,
  lg: 14,
  xl: 18,
  '2xl': 22,
  '3xl': 28,
  full: 9999,
  bubbleSent: 20,
  bubbleReceived: 20,
  bubbleTailSent: 4,
  bubbleTailReceived: 4,
} as const;
