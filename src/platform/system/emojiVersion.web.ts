/** Browsers include their own emoji, or use those of an up-to-date system. */
export const emojiVersion = Number.POSITIVE_INFINITY;
