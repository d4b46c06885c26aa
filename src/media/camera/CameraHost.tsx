/** The phone has a camera app. */
export const CameraHost = (): null => null;
