/*
 * Lays out items in two columns of tiles with equal width and heights that follow each item's
 * proportions.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

export interface Size {
  width: number;
  height: number;
}

interface MasonryProps<Item extends Size> {
  items: Item[];
  width: number;
  /** Must return an element with a key. */
  render: (item: Item, size: Size) => ReactNode;
}

const GAP = 8;

/** Two columns. Each tile is added to the column that is shorter so far. */
export function Masonry<Item extends Size>({ items, width, render }: MasonryProps<Item>) {
  const tileWidth = Math.floor((width - GAP) / 2);
  const left = { height: 0, tiles: [] as ReactNode[] };
  const right = { height: 0, tiles: [] as ReactNode[] };
  for (const item of items) {
    // An item of 498 x 280 in a 223 wide tile becomes 125 high. A width of 0 counts as 1 to avoid
    // dividing by zero.
    const natural = Math.round((tileWidth * item.height) / (item.width || 1));
    // Keeps very flat or tall items between 60 and twice the tile's width.
    const height = Math.max(60, Math.min(2 * tileWidth, natural));
    // On a tie the left column wins. Placement depends just on earlier items, so items appended
    // later don't move those already shown.
    const column = right.height < left.height ? right : left;
    column.tiles.push(render(item, { width: tileWidth, height }));
    column.height += height + GAP;
  }
  return (
    <View style={styles.columns}>
      <View style={styles.column}>{left.tiles}</View>
      <View style={styles.column}>{right.tiles}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  columns: { flexDirection: 'row', gap: GAP },
  column: { gap: GAP },
});
