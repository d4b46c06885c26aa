/*
 * Takes the place of a screen whose subject could not be found, with a title from the caller and a
 * button that leads back.
 */
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { goBackOr } from '@/ui/goBackOr';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { Toasts } from '../kit/Toasts';
import { useSpacesStore } from '../state/spacesStore';
import { useAdminStyles } from './adminStyles';

/** Shown when a space or channel was not found. Stays empty while spaces are loading. */
export function Missing({ title }: { title: string }) {
  const t = useT();
  const styles = useAdminStyles();
  // Guards only the notice. The toasts are mounted in both cases, so messages can still appear
  // while the spaces load.
  const ready = useSpacesStore((state) => state.ready);
  const leave = () => goBackOr('/(tabs)/spaces');
  return (
    <View style={styles.missing}>
      {ready && (
        <EmptyState
          icon="alert-circle-outline"
          title={title}
          action={<Button kind="secondary" title={t('common.back')} onPress={leave} />}
        />
      )}
      <Toasts />
    </View>
  );
}
