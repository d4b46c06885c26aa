import type * as phone from './inBackground';

/** A browser lets a page that is in a call run on. */
export const keepTimersRunning: typeof phone.keepTimersRunning = () => () => {};
export const showOngoingCall: typeof phone.showOngoingCall = () => () => {};
