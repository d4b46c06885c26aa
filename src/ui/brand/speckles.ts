/** Side length of the square that the grain repeats. */
export const TILE = 96;

interface Speckle {
  x: number;
  y: number;
  radius: number;
  opacity: number;
}

/** The same speckles on every device, because their random generator has a fixed seed. */
export const SPECKLES: readonly Speckle[] = scatter(150);

function scatter(count: number): Speckle[] {
  let state = 11;
  const chance = () => {
    state = (state * 9301 + 49297) % 233280;
    return state / 233280;
  };
  return Array.from({ length: count }, () => ({
    x: round(chance() * TILE, 10),
    y: round(chance() * TILE, 10),
    radius: round(0.35 + chance() * 0.55, 100),
    opacity: round(0.35 + chance() * 0.65, 100),
  }));
}

function round(value: number, parts: number): number {
  return Math.round(value * parts) / parts;
}
