import { useSpacesStore } from '../state/spacesStore';

/** A link can open a screen while spaces are still starting. */
export const useReadyBackend = () =>
  useSpacesStore(({ ready, backend }) => (ready ? backend : null));
