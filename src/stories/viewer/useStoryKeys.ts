import type { Move } from './viewerRules';

/** What fingers do, for a computer's keyboard. A phone has none. */
export function useStoryKeys(
  _onMove: (move: Move) => void,
  _onHold: (isHeld: boolean) => void,
): void {}
