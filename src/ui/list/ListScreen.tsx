import type { ComponentProps, ReactNode } from 'react';
import { Page } from '../Page';
import { ScreenHeader } from '../ScreenHeader';
import { ScrollArea } from '../ScrollArea';
import { useGroupStyles } from './useGroupStyles';

type ListScreenProps = ComponentProps<typeof ScreenHeader> & { children: ReactNode };

/**
 * A screen with a header and one centred column of sections and rows. For long lists, use `Page`.
 */
export function ListScreen({ children, ...header }: ListScreenProps) {
  const styles = useGroupStyles();
  return (
    <Page>
      <ScreenHeader {...header} />
      <ScrollArea contentContainerStyle={[styles.scroll, { flexGrow: 1 }]}>{children}</ScrollArea>
    </Page>
  );
}
