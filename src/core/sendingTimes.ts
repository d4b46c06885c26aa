/**
 * Messages that are older than this and were still being sent when the app ended are not sent again
 * by themselves. They may no longer be true, so the person decides.
 */
export const STALE_SENDING_MS = 120_000;
/** How long a page that is being closed still runs after its requests were aborted. */
export const LAST_MOMENTS_MS = 500;
