import { useIsFocused } from 'expo-router';
import { useEffect, useReducer, useSyncExternalStore } from 'react';
import { isInForeground, onForegroundChange } from '@/platform/system/appState';
import { useCover } from '@/platform/system/cover';
import { goBackOr } from '@/ui/goBackOr';
import { useStoriesStore } from '../storiesStore';
import { useStoryTray } from '../tray/useStoryTray';
import { currentStoryId, isPaused, viewerReducer } from './viewerMachine';
import { startOfPlay } from './viewerRules';

const TICK_MS = 50;

/**
 * Plays the stories that exist at the start, skips those that are removed later, and leaves the
 * screen at the end.
 */
export function usePlayback(startUserId: string) {
  const tray = useStoryTray();
  const seen = useStoriesStore((store) => store.seen);
  const stories = useStoriesStore((store) => store.stories);
  const [state, dispatch] = useReducer(viewerReducer, startUserId, (userId) =>
    startOfPlay(tray, userId, seen),
  );
  const { groups, closed } = state;

  useEffect(() => {
    const live = new Set(stories.map(({ id }) => id));
    for (const storyId of groups.flat())
      if (!live.has(storyId)) dispatch({ type: 'REMOVE', storyId });
  }, [stories, groups]);

  // A call or the app lock can cover the viewer.
  const isFocused = useIsFocused();
  const isCovered = useCover(({ cover }) => !!cover);
  const isInApp = useSyncExternalStore(onForegroundChange, isInForeground);
  const isInFront = isInApp && isFocused && !isCovered;
  useEffect(
    () => dispatch({ type: isInFront ? 'RESUME' : 'PAUSE', reason: 'background' }),
    [isInFront],
  );

  // Restart the clock after each pause, because phones can delay timers for hours in the
  // background.
  const isPlaying = !closed && !isPaused(state) && state.durationMs !== null;
  useEffect(() => {
    if (!isPlaying) return;
    let last = performance.now();
    const timer = setInterval(() => {
      const now = performance.now();
      dispatch({ type: 'TICK', dt: now - last });
      last = now;
    }, TICK_MS);
    return () => clearInterval(timer);
  }, [isPlaying]);

  useEffect(() => {
    if (closed && isFocused) goBackOr('/stories');
  }, [closed, isFocused]);

  const storyId = currentStoryId(state);
  return { state, dispatch, story: stories.find(({ id }) => id === storyId) };
}
