import { LegendList } from '@legendapp/list/react-native';
import type { ReactElement, ReactNode } from 'react';
import { View } from 'react-native';
import { ScrollArea } from '@/ui/ScrollArea';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { useAdminStyles } from './adminStyles';

export function SectionPage({ children }: { children: ReactNode }) {
  const styles = useAdminStyles();
  return (
    <ScrollArea style={styles.fill} contentContainerStyle={[styles.page, styles.stack]}>
      {children}
    </ScrollArea>
  );
}

export interface ListPageProps<Item> {
  items: Item[];
  /** Returns an item's key. Not needed if the items are ids. */
  keyOf?: (item: Item) => string;
  renderRow: (item: Item) => ReactElement;
  /** Leaves out the margins, because the sheet has its own. */
  isInSheet?: boolean;
  /** Shown above the rows. */
  children?: ReactNode;
}

/** A page with a list at its end, which can have thousands of rows. */
export function ListPage<Item>({
  items,
  keyOf = String,
  renderRow,
  isInSheet,
  children,
}: ListPageProps<Item>) {
  const styles = useAdminStyles();
  return (
    <LegendList
      data={items}
      keyExtractor={keyOf}
      renderItem={({ item }) => renderRow(item)}
      extraData={renderRow}
      recycleItems={false}
      estimatedItemSize={52}
      {...TAPS_PAST_KEYBOARD}
      ListHeaderComponent={<View style={[styles.stack, { paddingBottom: 8 }]}>{children}</View>}
      contentContainerStyle={isInSheet ? undefined : styles.page}
      style={styles.fill}
    />
  );
}
