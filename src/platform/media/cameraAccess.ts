import { Camera, type PermissionResponse } from 'expo-camera';

/** Blocked: only the system's settings can still allow it. */
export type CameraAccess = 'granted' | 'askable' | 'blocked';

/** Whose settings those are. */
export const CAMERA_KEEPER: 'phone' | 'browser' = 'phone';

export const getCameraAccess = async (): Promise<CameraAccess> =>
  accessOf(await Camera.getCameraPermissionsAsync());

export const askForCamera = async (): Promise<CameraAccess> =>
  accessOf(await Camera.requestCameraPermissionsAsync());

function accessOf({ granted, canAskAgain }: PermissionResponse): CameraAccess {
  if (granted) return 'granted';
  return canAskAgain ? 'askable' : 'blocked';
}
