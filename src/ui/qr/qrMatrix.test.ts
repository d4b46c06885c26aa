/*
 * Paints the SVG path of a QR code into a pixel array by hand and has another library decode it,
 * so that encoding and drawing are checked together.
 */
import jsQR from 'jsqr';
import { expect, test } from 'vitest';
import { qrMatrix, qrPath } from './qrMatrix';

const SCALE = 4;

test.each(['https://halu.example/u/asha', 'आशा · ஆஷா 🙂', 'k'.repeat(600)])(
  'an independent decoder reads the text from the drawn path (%#)',
  (text) => {
    const matrix = qrMatrix(text);
    const side = (matrix.size + 8) * SCALE;
    const pixels = new Uint8ClampedArray(side * side * 4).fill(255);
    // `\1` makes a run count only if it closes at its starting column.
    for (const run of qrPath(matrix, 4).matchAll(/M(\d+) (\d+)h(\d+)v1H\1z/g)) {
      const [x = 0, y = 0, width = 0] = run.slice(1).map((units) => Number(units) * SCALE);
      for (let row = y; row < y + SCALE; row++)
        pixels.fill(0, (row * side + x) * 4, (row * side + x + width) * 4);
    }
    expect(jsQR(pixels, side, side)?.data).toBe(text);
  },
);
