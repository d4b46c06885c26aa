/** The server returns at most this many rows in one response. */
export const MAX_ROWS = 1000;

/** Loads all rows page by page. `ask` has to sort them in an order without ties. */
export async function allRows<T>(ask: (from: number, to: number) => PromiseLike<{ data: T[] }>) {
  const rows: T[] = [];
  for (let from = 0; rows.length === from; from += MAX_ROWS)
    rows.push(...(await ask(from, from + MAX_ROWS - 1)).data);
  return rows;
}
