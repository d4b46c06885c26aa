/** The square in the middle of a photo. Null if the photo is square or has no known size. */
export function middleSquare(width = 0, height = 0) {
  if (!width || !height || width === height) return null;
  const side = Math.min(width, height);
  return {
    originX: Math.floor((width - side) / 2),
    originY: Math.floor((height - side) / 2),
    width: side,
    height: side,
  };
}
