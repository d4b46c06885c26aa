/*
 * Stands in for `playSound` under Node: it resolves without playing anything.
 */
import type * as phone from './sounds';

export const playSound: typeof phone.playSound = async () => {};
