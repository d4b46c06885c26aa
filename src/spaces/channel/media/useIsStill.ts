import { useReducedMotion } from '@/ui/motion/engine';
import { useSpacesPrefs } from '../../state/spacesPrefs';

/** The person has asked for less motion, in spaces or on the whole device. */
export function useIsStill(): boolean {
  const onDevice = useReducedMotion();
  return useSpacesPrefs((prefs) => prefs.reduceMotion) || onDevice;
}
