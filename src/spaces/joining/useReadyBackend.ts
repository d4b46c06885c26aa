import { useSpacesStore } from '../state/spacesStore';

/** Returns null while spaces are starting, because a link can open a screen before that is done. */
export const useReadyBackend = () =>
  useSpacesStore(({ ready, backend }) => (ready ? backend : null));
