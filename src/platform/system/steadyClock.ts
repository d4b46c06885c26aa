import { HaluDevice } from '../haluDevice';

/** Milliseconds of a clock that nobody can set, and that runs on while the device sleeps. */
export const steadyNow = (): number => HaluDevice.msSinceStart();
