import type { Move } from './viewerRules';

/** Controls the viewer with a computer's keyboard, so it does nothing on phones. */
export function useStoryKeys(
  _onMove: (move: Move) => void,
  _onHold: (isHeld: boolean) => void,
): void {}
