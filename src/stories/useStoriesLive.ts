import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect } from 'react';
import { startStoriesLive } from './storiesLive';
import { useStoriesStore } from './storiesStore';

/** Keeps the stories up to date while the screen exists, and loads them when it gets the focus. */
export function useStoriesLive(): void {
  useEffect(startStoriesLive, []);
  useFocusEffect(useCallback(() => void useStoriesStore.getState().load(), []));
}
