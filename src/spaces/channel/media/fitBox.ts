const MAX_SCALE = 1.6;
const MIN_SIDE = 60;

/** Scales a GIF to fit into the given size, with at least 60 points on each side. */
export function fitBox(width: number, height: number, maxW: number, maxH: number) {
  const [w, h] = [width || 1, height || 1];
  const scale = Math.min(maxW / w, maxH / h, MAX_SCALE);
  const side = (length: number) => Math.max(MIN_SIDE, Math.round(length * scale));
  return { width: side(w), height: side(h) };
}
