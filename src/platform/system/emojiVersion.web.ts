/** Browsers bring their own or use those of an up-to-date system. */
export const emojiVersion = Number.POSITIVE_INFINITY;
