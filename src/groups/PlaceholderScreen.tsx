import { Text, View } from 'react-native';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Page } from '@/ui/Page';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { ButtonSpinner } from './ButtonSpinner';

interface PlaceholderScreenProps {
  title: string;
  /** Why there is nothing to show. Without a reason, the screen shows a spinner. */
  reason?: string;
  onBack: () => void;
}

/** Shown while a group, channel or community loads, or if it can't be shown. */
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
