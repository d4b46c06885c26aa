export const TILE_GAP = 8;

const RATIO = 16 / 9;
const MOST_COLUMNS = 5;
const [NARROWEST, WIDEST] = [160, 640];

/** Returns the number of columns with the widest tiles. If two are equal, the smaller number. */
export function tileLayout(count: number, area: { width: number; height: number }) {
  let best = { columns: 1, width: NARROWEST };
  for (let columns = 1; columns <= Math.min(count, MOST_COLUMNS); columns++) {
    const rows = Math.ceil(count / columns);
    const width = Math.min(share(area.width, columns), share(area.height, rows) * RATIO, WIDEST);
    if (width > best.width) best = { columns, width };
  }
  const { columns, width } = best;
  return { columns, width: Math.floor(width), height: Math.floor((width * 9) / 16) };
}

const share = (length: number, parts: number) => (length - TILE_GAP * (parts - 1)) / parts;
