/**
 * The course of a motion. Converts the elapsed share of the time to the covered share of the
 * distance.
 */
export type Curve = (time: number) => number;

export const quadOut: Curve = (time) => 1 - (1 - time) ** 2;
export const cubicOut: Curve = (time) => 1 - (1 - time) ** 3;
export const quadInOut: Curve = (time) => (time < 0.5 ? 2 * time ** 2 : 1 - 2 * (1 - time) ** 2);

/** Like `cubic-bezier` in CSS, a curve from (0, 0) to (1, 1) with two control points. */
export function cubicBezier(x1: number, y1: number, x2: number, y2: number): Curve {
  const at = (s: number, a: number, b: number) => 3 * (1 - s) * s * ((1 - s) * a + s * b) + s ** 3;
  return (time) => {
    let s = 0.5;
    for (let step = 0.25; step > 1e-7; step /= 2) s += at(s, x1, x2) < time ? step : -step;
    return at(s, y1, y2);
  };
}

interface Spring {
  damping: number;
  stiffness: number;
  mass?: number;
  /** Stops the spring when it first reaches its target. */
  overshootClamping?: boolean;
}

/**
 * Returns the duration of a spring in milliseconds, and its curve. Works only for underdamped
 * springs, as all of ours are.
 */
export function spring({ damping, stiffness, mass = 1, overshootClamping }: Spring) {
  const decay = damping / (2 * mass);
  const swing = Math.sqrt(stiffness / mass - decay ** 2);
  const seconds = overshootClamping
    ? (Math.PI - Math.atan(swing / decay)) / swing
    : Math.log(100) / decay;
  const curve: Curve = (time) => {
    const at = time * seconds;
    const rest = Math.cos(swing * at) + (decay / swing) * Math.sin(swing * at);
    return 1 - Math.exp(-decay * at) * rest;
  };
  return { duration: Math.round(seconds * 1000), curve };
}
