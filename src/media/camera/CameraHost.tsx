/** Nothing to draw, because phones have a camera app. */
export const CameraHost = (): null => null;
