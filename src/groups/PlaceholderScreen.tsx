import { Text, View } from 'react-native';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Page } from '@/ui/Page';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { ButtonSpinner } from './ButtonSpinner';

interface PlaceholderScreenProps {
  title: string;
  /** Why there is nothing to show. Without it, it is still on its way. */
  reason?: string;
  onBack: () => void;
}

/** In the place of a group, channel or community. */
export function PlaceholderScreen({ title, reason, onBack }: PlaceholderScreenProps) {
  const styles = useGroupStyles();
  return (
    <Page>
      <ScreenHeader title={title} onBack={onBack} />
      <View style={styles.centered}>
        {reason ? <Text style={styles.heroSub}>{reason}</Text> : <ButtonSpinner />}
      </View>
    </Page>
  );
}
