/** How a picture lies in its frame: its size there is 1, and it moves from the middle. */
export type Zoom = { scale: number; x: number; y: number };

export interface Frame {
  width: number;
  height: number;
}

export const WHOLE: Zoom = { scale: 1, x: 0, y: 0 };
/** After a double tap. */
export const CLOSE = 2.5;
const CLOSEST = 6;

/** The frame stays full. Stands before its users, as all worklets must. */
function inside({ scale, x, y }: Zoom, { width, height }: Frame): Zoom {
  'worklet';
  const [reachX, reachY] = [(width * (scale - 1)) / 2, (height * (scale - 1)) / 2];
  return {
    scale,
    x: Math.min(reachX, Math.max(-reachX, x)),
    y: Math.min(reachY, Math.max(-reachY, y)),
  };
}

/** What lies under the fingers, counted from the corner of the frame, stays there. */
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
