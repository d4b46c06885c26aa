import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { friendlyError } from '@/core/backend';

/**
 * Loads a list whenever its screen gets the focus, and returns the properties for pull-to-refresh.
 * After a failure, the list keeps its old content. Only an empty list shows the error.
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
