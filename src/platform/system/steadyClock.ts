import { HaluDevice } from '../haluDevice';

/**
 * Milliseconds of a clock that nobody can change, and that keeps running while the device sleeps.
 */
export const steadyNow = (): number => HaluDevice.msSinceStart();
