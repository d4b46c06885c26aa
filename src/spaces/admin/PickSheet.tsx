/*
 * Shows a list of strings to pick from in a sheet that is open for as long as it is mounted.
 */
import { View } from 'react-native';
import { useLayout } from '@/ui/useLayout';
import { Sheet } from '../kit/Sheet';
import { ListPage, type ListPageProps } from './SectionPage';

interface PickSheetProps extends ListPageProps<string> {
  title: string;
  onClose: () => void;
}

export function PickSheet({ title, onClose, ...list }: PickSheetProps) {
  // The sheet's own scrolling is off, so the list gets a fixed share: 440 of 800.
  const { height } = useLayout();
  return (
    <Sheet visible scroll={false} title={title} onClose={onClose}>
      <View style={{ height: height * 0.55 }}>
        <ListPage {...list} isInSheet />
      </View>
    </Sheet>
  );
}
