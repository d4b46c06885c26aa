/** The server gives no more in one answer. */
export const MAX_ROWS = 1000;

/** Asks page by page. The question needs an order without ties. */
export async function allRows<T>(ask: (from: number, to: number) => PromiseLike<{ data: T[] }>) {
  const rows: T[] = [];
  for (let from = 0; rows.length === from; from += MAX_ROWS)
    rows.push(...(await ask(from, from + MAX_ROWS - 1)).data);
  return rows;
}
