/** What the app was sending for longer when it ended may no longer be true: the person decides. */
export const STALE_SENDING_MS = 120_000;
/** A page still runs for as long after its requests have been cut off. */
export const LAST_MOMENTS_MS = 500;
