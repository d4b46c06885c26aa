import qrcode from 'qrcode-generator';

export interface QrMatrix {
  /** Number of modules (squares) per side. */
  size: number;
  isDark(row: number, column: number): boolean;
}

// Encode text as UTF-8, because the library's own function cuts every character to eight bits.
qrcode.stringToBytes = (text) => [...new TextEncoder().encode(text)];

/** Returns the smallest QR code for `text` that can still be read if 15% of it is damaged. */
export function qrMatrix(text: string): QrMatrix {
  const symbol = qrcode(0, 'M');
  symbol.addData(text, 'Byte');
  symbol.make();
  return { size: symbol.getModuleCount(), isDark: (row, column) => symbol.isDark(row, column) };
}

/**
 * Returns the dark modules as an SVG path, with one unit per module. Neighbours in a row form one
 * rectangle.
 */
export function qrPath({ size, isDark }: QrMatrix, margin: number): string {
  let path = '';
  for (let row = 0; row < size; row++) {
    for (let column = 0; column < size; column++) {
      const start = column;
      while (column < size && isDark(row, column)) column++;
      if (column > start)
        path += `M${start + margin} ${row + margin}h${column - start}v1H${start + margin}z`;
    }
  }
  return path;
}
