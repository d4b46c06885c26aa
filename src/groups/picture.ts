const PREFIX = 'data:image/jpeg;base64,';
export const MAX_PICTURE_LENGTH = 131_072;

/**
 * Returns the photo of a group, channel or community if it is a small JPEG as a data URI, and
 * otherwise null. For example, the server of a web address could record who views the photo.
 */
export const pictureOf = (value: unknown): string | null =>
  typeof value === 'string' &&
  value.length <= MAX_PICTURE_LENGTH &&
  value.startsWith(PREFIX) &&
  /^\/9j\/[A-Za-z0-9+/]+={0,2}$/.test(value.slice(PREFIX.length))
    ? value
    : null;
