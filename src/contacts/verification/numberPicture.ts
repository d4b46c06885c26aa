export interface Cell {
  x: number;
  y: number;
  /** Whether the cell has the second of two colours. */
  isToned: boolean;
}

export const PICTURE_SIDE = 8;

/** The filled cells of a safety number's picture, whose right half mirrors the left. */
export function cellsOf(number: string): Cell[] {
  const digits = number.replace(/\D/g, '');
  const digitAt = (place: number) => Number(digits[place % digits.length] ?? 0);
  return Array.from({ length: 32 }, (_, place) => place)
    .filter((place) => digitAt(place) % 2 === 0)
    .flatMap((place) => {
      const [x, y, isToned] = [place % 4, Math.floor(place / 4), digitAt(place + 32) > 5];
      return [x, PICTURE_SIDE - 1 - x].map((column) => ({ x: column, y, isToned }));
    });
}
