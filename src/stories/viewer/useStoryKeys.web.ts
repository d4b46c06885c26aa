import { useIsFocused } from 'expo-router';
import { useEffectEvent, useLayoutEffect } from 'react';
import type * as phone from './useStoryKeys';
import type { Move } from './viewerRules';

const MOVES: Record<string, Move> = { ArrowLeft: 'PREV', ArrowRight: 'NEXT', ArrowDown: 'CLOSE' };

/**
 * The left and right arrows change the story, Shift and the right arrow skip the author, the down
 * arrow closes the viewer, and the space bar pauses while it is held.
 */
export const useStoryKeys: typeof phone.useStoryKeys = (onMove, onHold) => {
  const isFocused = useIsFocused();

  const press = useEffectEvent((event: KeyboardEvent) => {
    const { key, target, shiftKey, altKey, metaKey } = event;
    const isOn = (selector: string) => target instanceof Element && target.matches(selector);
    if (altKey || metaKey || isOn('input') || document.querySelector('[aria-modal=true]')) return;
    const move = shiftKey && key === 'ArrowRight' ? 'NEXT_GROUP' : MOVES[key];
    if (move) onMove(move);
    // If a button was focused with the keyboard, the space bar presses that button.
    else if (key === ' ' && !isOn('button:focus-visible')) onHold(true);
  });
  const letGo = useEffectEvent(() => onHold(false));

  // Listen as soon as the story is visible, otherwise a quick key press would be lost.
  useLayoutEffect(() => {
    if (!isFocused) return;
    const listening = new AbortController();
    const { signal } = listening;
    addEventListener('keydown', (event) => press(event), { signal });
    addEventListener('keyup', ({ key }) => key === ' ' && letGo(), { signal, capture: true });
    // If the window loses the focus, the release of the key is reported elsewhere.
    addEventListener('blur', () => letGo(), { signal });
    return () => listening.abort();
  }, [isFocused]);
};
