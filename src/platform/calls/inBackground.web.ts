import type * as phone from './inBackground';

/** Browsers keep a page running in the background during a call. */
export const keepTimersRunning: typeof phone.keepTimersRunning = () => () => {};
export const showOngoingCall: typeof phone.showOngoingCall = () => () => {};
