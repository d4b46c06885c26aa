const PREFIX = 'data:image/jpeg;base64,';
export const MAX_PICTURE_LENGTH = 131_072;

/**
 * The picture of a group, channel or community as it lies in the backend; null for all that is no
 * small JPEG, such as an address that would tell somebody who looks at it.
 */
export const pictureOf = (value: unknown): string | null =>
  typeof value === 'string' &&
  value.length <= MAX_PICTURE_LENGTH &&
  value.startsWith(PREFIX) &&
  /^\/9j\/[A-Za-z0-9+/]+={0,2}$/.test(value.slice(PREFIX.length))
    ? value
    : null;
