/** Returns a random item. Not random enough for secrets. */
export const randomItem = <Item>(items: readonly [Item, ...Item[]]): Item =>
  items[Math.floor(Math.random() * items.length)] ?? items[0];

export const between = (least: number, most: number): number =>
  least + Math.random() * (most - least);

export const happens = (chance: number): boolean => Math.random() < chance;
