import { useReducedMotion } from '@/ui/motion/engine';
import { useSpacesPrefs } from '../../state/spacesPrefs';

/** Whether the person prefers less motion, set in spaces or on the device. */
export function useIsStill(): boolean {
  const onDevice = useReducedMotion();
  return useSpacesPrefs((prefs) => prefs.reduceMotion) || onDevice;
}
