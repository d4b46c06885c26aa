/*
 * Provides the two scrolling frames of admin pages. `Page` renders all its children at once, while
 * `ListPage` leaves its rows to a virtualized list and puts the children in that list's header, so
 * both scroll together.
 */
import { LegendList } from '@legendapp/list/react-native';
import type { ReactElement, ReactNode } from 'react';
import { View } from 'react-native';
import { ScrollArea } from '@/ui/ScrollArea';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { useAdminStyles } from './adminStyles';

export function Page({ children }: { children: ReactNode }) {
  const styles = useAdminStyles();
  return (
    <ScrollArea style={styles.fill} contentContainerStyle={[styles.page, styles.stack]}>
      {children}
    </ScrollArea>
  );
}

interface ListPageProps {
  /**
   * Must be unique, since each id is also the key of its row.
   */
  ids: string[];
  /**
   * Also passed as `extraData`, so a new function makes the list draw its rows again.
   */
  renderRow: (id: string) => ReactElement;
  /** Above the rows. */
  children?: ReactNode;
}

/** A page that ends in people, of whom a space can have thousands. */
export function ListPage({ ids, renderRow, children }: ListPageProps) {
  const styles = useAdminStyles();
  return (
    <LegendList
      data={ids}
      keyExtractor={(id) => id}
      renderItem={({ item }) => renderRow(item)}
      extraData={renderRow}
      recycleItems={false}
      estimatedItemSize={52}
      {...TAPS_PAST_KEYBOARD}
      ListHeaderComponent={<View style={[styles.stack, { paddingBottom: 8 }]}>{children}</View>}
      contentContainerStyle={styles.page}
      style={styles.fill}
    />
  );
}
