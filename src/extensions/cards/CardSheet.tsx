import type { ReactNode } from 'react';
import { StyleSheet, View, type ViewProps } from 'react-native';
import { Sheet } from '@/ui/Sheet';

interface CardSheetProps {
  title: string;
  onClose: () => void;
  children: ReactNode;
}

/** A sheet that a card opens. It exists only while it is open: a chat may show many cards. */
export function CardSheet(props: CardSheetProps) {
  return (
    <View {...KEEP_EVENTS} style={styles.aside}>
      <Sheet visible scroll {...props} />
    </View>
  );
}

const stop = (event: Event) => event.stopPropagation();
/** In a browser, the bubble around the card would take these for its own. */
const KEEP_EVENTS = { onContextMenu: stop, onKeyDown: stop } as unknown as ViewProps;

const styles = StyleSheet.create({ aside: { position: 'absolute' } });
