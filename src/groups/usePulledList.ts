import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { friendlyError } from '@/core/backend';

/**
 * Loads a list whenever its screen comes to the front, and gives the properties with which it can
 * be pulled down to load again. After a failure, what it showed before stays; an empty list says why.
 */
export function usePulledList(load: () => Promise<void>) {
  const [refreshing, setRefreshing] = useState(false);
  const [failure, setFailure] = useState<string>();
  useFocusEffect(useCallback(() => void failureOf(load()).then(setFailure), [load]));

  async function onRefresh() {
    setRefreshing(true);
    setFailure(await failureOf(load()));
    setRefreshing(false);
  }
  return { failure, pulling: { refreshing, onRefresh } };
}

export const failureOf = (loading: Promise<void>): Promise<string | undefined> =>
  loading.then(
    () => undefined,
    (error) => friendlyError(error),
  );
