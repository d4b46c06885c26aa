const WIDTH = 240;
const MAX_HEIGHT = 300;
const MIN_WIDTH = 120;
const MIN_HEIGHT = 72;

/** Size of a photo or video in its message. */
export function bubbleSize(width = 0, height = 0): { width: number; height: number } {
  if (!width || !height) return { width: WIDTH, height: 180 };
  const shown = Math.min(WIDTH * (height / width), MAX_HEIGHT);
  return {
    width: Math.max(MIN_WIDTH, Math.round(shown * (width / height))),
    height: Math.max(MIN_HEIGHT, Math.round(shown)),
  };
}
