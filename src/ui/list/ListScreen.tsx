import type { ComponentProps, ReactNode } from 'react';
import { Page } from '../Page';
import { ScreenHeader } from '../ScreenHeader';
import { ScrollArea } from '../ScrollArea';
import { useGroupStyles } from './useGroupStyles';

type ListScreenProps = ComponentProps<typeof ScreenHeader> & { children: ReactNode };

/** A header and one centred column of sections and rows. For a long list, use `Page` itself. */
export function ListScreen({ children, ...header }: ListScreenProps) {
  const styles = useGroupStyles();
  return (
    <Page>
      <ScreenHeader {...header} />
      <ScrollArea contentContainerStyle={[styles.scroll, { flexGrow: 1 }]}>{children}</ScrollArea>
    </Page>
  );
}
