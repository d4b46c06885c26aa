import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';

/**
 * Loads a list whenever its screen comes to the front, and gives the properties with which it can
 * be pulled down to load again. After a failure, what it showed before stays.
 */
export function usePulledList(load: () => Promise<void>) {
  const [refreshing, setRefreshing] = useState(false);
  useFocusEffect(useCallback(() => void load().catch(ignore), [load]));

  async function onRefresh() {
    setRefreshing(true);
    await load().catch(ignore);
    setRefreshing(false);
  }
  return { refreshing, onRefresh };
}

const ignore = () => {};
