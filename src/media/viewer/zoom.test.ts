import { expect, test } from 'vitest';
import { moveBy, WHOLE, zoomAt } from './zoom';

const frame = { width: 400, height: 800 };

/** Where a point of the photo, measured from the corner of the frame, is on the screen. */
const seen = ({ scale, x, y }: typeof WHOLE, at: { x: number; y: number }) => ({
  x: 200 + (at.x - 200) * scale + x,
  y: 400 + (at.y - 400) * scale + y,
});

test('the point under the fingers stays in place, and the photo always fills its frame', () => {
  const eye = { x: 100, y: 300 };
  const close = zoomAt(WHOLE, 2, eye.x, eye.y, frame);
  expect(seen(close, eye)).toEqual(eye);
  expect(moveBy(close, 1000, -1000, frame)).toEqual({ scale: 2, x: 200, y: -400 });
  expect(zoomAt(close, 0.1, 0, 0, frame)).toMatchObject({ scale: 1 });
  expect(zoomAt(close, 100, 0, 0, frame).scale).toBe(6);
});
