import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { Page } from '../Page';
import { ScrollArea } from '../ScrollArea';
import { FlowHeader, type FlowHeaderProps } from './FlowHeader';

interface FlowScreenProps extends FlowHeaderProps {
  /** Makes the column wider, for lists and settings. */
  wide?: boolean;
  children: ReactNode;
}

/** A screen of a procedure, with a header and one centred column of cards, notes and buttons. */
export function FlowScreen({ wide = false, children, ...header }: FlowScreenProps) {
  return (
    <Page>
      <FlowHeader {...header} />
      <ScrollArea contentContainerStyle={[styles.column, wide && styles.wide]}>
        {children}
      </ScrollArea>
    </Page>
  );
}

const styles = StyleSheet.create({
  column: {
    width: '100%',
    maxWidth: 560,
    alignSelf: 'center',
    gap: 16,
    padding: 20,
    paddingBottom: 60,
  },
  wide: { maxWidth: 720, gap: 18 },
});
