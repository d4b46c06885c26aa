/** Set `SEED=…` to repeat a random test that has failed. Each of these tests names its seed. */
export const SEED = Number(process.env.SEED ?? Date.now() % 1_000_000);

let state = SEED;

/** Returns a whole number below the limit. The same seed leads to the same numbers (mulberry32). */
export function random(limit: number): number {
  state = (state + 0x6d2b79f5) | 0;
  let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
  return ((mixed ^ (mixed >>> 14)) >>> 0) % limit;
}

export const oneOf = <Item>(items: Item[]): Item => items[random(items.length)] as Item;
