/*
 * Shows a `ListPage` inside a sheet. The sheet's own scrolling is off, so that only the list
 * scrolls, in a box of 55% of the layout height: 440 of 800.
 */
import type { ComponentProps } from 'react';
import { View } from 'react-native';
import { useLayout } from '@/ui/useLayout';
import { Sheet } from '../kit/Sheet';
import { ListPage } from './Page';

interface PickSheetProps extends ComponentProps<typeof ListPage> {
  title: string;
  onClose: () => void;
}

export function PickSheet({ title, onClose, ...list }: PickSheetProps) {
  const { height } = useLayout();
  return (
    <Sheet visible scroll={false} title={title} onClose={onClose}>
      <View style={{ height: height * 0.55 }}>
        <ListPage {...list} />
      </View>
    </Sheet>
  );
}
