/**
 * If the app was already sending a message for longer than this when it ended, the message may no
 * longer be true. The person then decides whether to send it.
 */
export const STALE_SENDING_MS = 120_000;
/** How long a page that is being closed still runs after its requests were aborted. */
export const LAST_MOMENTS_MS = 500;
