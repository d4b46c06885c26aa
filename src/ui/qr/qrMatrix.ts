import qrcode from 'qrcode-generator';

export interface QrMatrix {
  /** Modules per side. */
  size: number;
  isDark(row: number, column: number): boolean;
}

// The encoder's own step cuts every character to eight bits.
qrcode.stringToBytes = (text) => [...new TextEncoder().encode(text)];

/** The smallest symbol that holds `text` and can still be read with 15 % of it lost. */
export function qrMatrix(text: string): QrMatrix {
  const symbol = qrcode(0, 'M');
  symbol.addData(text, 'Byte');
  symbol.make();
  return { size: symbol.getModuleCount(), isDark: (row, column) => symbol.isDark(row, column) };
}

/** The dark modules as an SVG path, one unit each; neighbours in a row are one rectangle. */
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
