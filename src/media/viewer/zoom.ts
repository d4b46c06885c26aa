/**
 * Size and position of a photo in its frame. At scale 1 it fits the frame, and `x` and `y` move it
 * from the centre.
 */
export type Zoom = { scale: number; x: number; y: number };

export interface Frame {
  width: number;
  height: number;
}

export const WHOLE: Zoom = { scale: 1, x: 0, y: 0 };
/** Scale after a double tap. */
export const CLOSE = 2.5;
const CLOSEST = 6;

/**
 * Limits the position, so that the photo always fills the frame. Defined before its callers,
 * because worklets need that.
 */
function inside({ scale, x, y }: Zoom, { width, height }: Frame): Zoom {
  'worklet';
  const [reachX, reachY] = [(width * (scale - 1)) / 2, (height * (scale - 1)) / 2];
  return {
    scale,
    x: Math.min(reachX, Math.max(-reachX, x)),
    y: Math.min(reachY, Math.max(-reachY, y)),
  };
}

/**
 * Changes the scale. The point under the fingers, measured from the corner of the frame, stays in
 * place.
 */
export function zoomAt(zoom: Zoom, factor: number, x: number, y: number, frame: Frame): Zoom {
  'worklet';
  const scale = Math.min(CLOSEST, Math.max(1, zoom.scale * factor));
  const grown = scale / zoom.scale;
  const [fromMiddleX, fromMiddleY] = [x - frame.width / 2, y - frame.height / 2];
  return inside(
    {
      scale,
      x: fromMiddleX - (fromMiddleX - zoom.x) * grown,
      y: fromMiddleY - (fromMiddleY - zoom.y) * grown,
    },
    frame,
  );
}

export function moveBy(zoom: Zoom, dx: number, dy: number, frame: Frame): Zoom {
  'worklet';
  return inside({ scale: zoom.scale, x: zoom.x + dx, y: zoom.y + dy }, frame);
}
