import { fromUtf8 } from '@/core/crypto/bytes';
import { pacer } from '@/core/pacer';

const PIECE_BYTES = 256 * 1024;
const CLOSING_BRACKET = 0x5d;
/**
 * The border between two rows, where the second one begins with an id. It cannot be part of a text.
 * A quote inside a text is escaped, and no letter or digit follows the quote at its end.
 */
const ROW_BORDER = /^\],\["\w/;

/**
 * Parses JSON in pieces, because parsing 50 MB at once would freeze the screen for seconds. Runs of
 * rows are parsed separately. In `value`, an object stands in for each run, until `unfold` gets the
 * list that contains it.
 */
export async function parseInPieces(bytes: Uint8Array, pieceBytes = PIECE_BYTES) {
  const runs: unknown[][] = [];
  const pace = pacer();
  let start = nextRow(bytes, 0);
  let rest = fromUtf8(bytes.subarray(0, start));
  while (start < bytes.length) {
    const end = nextRow(bytes, start + pieceBytes);
    const piece = fromUtf8(bytes.subarray(start, end));
    const run = end < bytes.length ? parseRun(piece) : null;
    rest += run ? `{"run":${runs.push(run) - 1}},` : piece;
    start = end;
    await pace();
  }
  return {
    value: JSON.parse(rest) as unknown,
    unfold: (rows: unknown[]): unknown[] => rows.flatMap((row) => runs[Object(row).run] ?? [row]),
  };
}

/** Where the next row starts that follows another one, or the end of the bytes. */
function nextRow(bytes: Uint8Array, from: number): number {
  let at = bytes.indexOf(CLOSING_BRACKET, from);
  while (at >= 0 && !ROW_BORDER.test(String.fromCharCode(...bytes.subarray(at, at + 5))))
    at = bytes.indexOf(CLOSING_BRACKET, at + 1);
  return at < 0 ? bytes.length : at + 2;
}

function parseRun(piece: string): unknown[] | null {
  try {
    return JSON.parse(`[${piece.slice(0, -1)}]`);
  } catch {
    // A table ends inside this piece, so it is parsed with the rest.
    return null;
  }
}
