/** How far a row has to move to the right for a reply. */
export const SWIPE_REPLY_AT = 56;
export const SWIPE_BACK_MS = 180;

const MAX_OFFSET = 84;

/** The row moves less far than the finger, and only up to a limit. */
export function swipeOffset(translation: number): number {
  'worklet';
  return Math.min(MAX_OFFSET, Math.max(0, translation * 0.75));
}

/** The opacity and size of the reply arrow beside the row. */
export function replyIconLook(offset: number) {
  'worklet';
  const shown = Math.min(1, Math.max(0, (offset - 12) / (SWIPE_REPLY_AT - 12)));
  const beyond = Math.max(0, (offset - SWIPE_REPLY_AT) / (MAX_OFFSET - SWIPE_REPLY_AT));
  return { opacity: shown, transform: [{ scale: 0.6 + 0.4 * shown + 0.1 * beyond }] };
}
