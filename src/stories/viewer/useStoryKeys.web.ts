import { useIsFocused } from 'expo-router';
import { useEffectEvent, useLayoutEffect } from 'react';
import type * as phone from './useStoryKeys';
import type { Move } from './viewerRules';

const MOVES: Record<string, Move> = { ArrowLeft: 'PREV', ArrowRight: 'NEXT', ArrowDown: 'CLOSE' };

/** The arrows tap, with Shift the right one swipes, and the space bar holds. */
export const useStoryKeys: typeof phone.useStoryKeys = (onMove, onHold) => {
  const isFocused = useIsFocused();

  const press = useEffectEvent((event: KeyboardEvent) => {
    const { key, target, shiftKey, altKey, metaKey } = event;
    const isOn = (selector: string) => target instanceof Element && target.matches(selector);
    if (altKey || metaKey || isOn('input') || document.querySelector('[aria-modal=true]')) return;
    const move = shiftKey && key === 'ArrowRight' ? 'NEXT_GROUP' : MOVES[key];
    if (move) onMove(move);
    // On a button that the keyboard has reached, it is that button's key.
    else if (key === ' ' && !isOn('button:focus-visible')) onHold(true);
  });
  const letGo = useEffectEvent(() => onHold(false));

  // From the moment that the story is seen: a quick key would be lost otherwise.
  useLayoutEffect(() => {
    if (!isFocused) return;
    const listening = new AbortController();
    const { signal } = listening;
    addEventListener('keydown', (event) => press(event), { signal });
    addEventListener('keyup', ({ key }) => key === ' ' && letGo(), { signal, capture: true });
    // The key comes up in another window.
    addEventListener('blur', () => letGo(), { signal });
    return () => listening.abort();
  }, [isFocused]);
};
