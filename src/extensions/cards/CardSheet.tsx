import type { ReactNode } from 'react';
import { StyleSheet, View, type ViewProps } from 'react-native';
import { Sheet } from '@/ui/Sheet';

interface CardSheetProps {
  title: string;
  onClose: () => void;
  children: ReactNode;
}

/** A sheet that a card opens. Render it only while open, because a chat may show many cards. */
export function CardSheet(props: CardSheetProps) {
  return (
    <View {...KEEP_EVENTS} style={styles.aside}>
      <Sheet visible scroll {...props} />
    </View>
  );
}

const stop = (event: Event) => event.stopPropagation();
/** In a browser, keeps the sheet's events from the bubble around the card. */
const KEEP_EVENTS = { onContextMenu: stop, onKeyDown: stop } as unknown as ViewProps;

const styles = StyleSheet.create({ aside: { position: 'absolute' } });
