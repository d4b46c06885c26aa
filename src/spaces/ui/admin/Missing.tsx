/*
 * Shows an alert icon with the given title in place of admin content, using the shared admin
 * styles.
 */
import { View } from 'react-native';
import { EmptyState } from '../kit/EmptyState';
import { useAdminStyles } from './adminStyles';

export function Missing({ title }: { title: string }) {
  const styles = useAdminStyles();
  return (
    <View style={styles.missing}>
      <EmptyState icon="alert-circle-outline" title={title} />
    </View>
  );
}
