/*
 * Wraps the files view as a route of its own, with the space's id from the route's parameters and
 * toasts on top.
 */
import { useLocalSearchParams } from 'expo-router';
import { goBackOr } from '@/ui/goBackOr';
import { Toasts } from '../kit/Toasts';
import { FilesView } from './FilesView';

export function SpaceFilesScreen() {
  const { spaceId = '' } = useLocalSearchParams<{ spaceId: string }>();

  return (
    <>
      <FilesView spaceId={spaceId} onClose={() => goBackOr('/(tabs)/spaces')} />
      <Toasts />
    </>
  );
}
