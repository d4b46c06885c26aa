import { Camera, type PermissionResponse } from 'expo-camera';

/** "blocked" means that only the system's settings can still allow the camera. */
export type CameraAccess = 'granted' | 'askable' | 'blocked';

/** Where the person can change a blocked permission. */
export const CAMERA_KEEPER: 'phone' | 'browser' = 'phone';

export const getCameraAccess = async (): Promise<CameraAccess> =>
  accessOf(await Camera.getCameraPermissionsAsync());

export const askForCamera = async (): Promise<CameraAccess> =>
  accessOf(await Camera.requestCameraPermissionsAsync());

function accessOf({ granted, canAskAgain }: PermissionResponse): CameraAccess {
  if (granted) return 'granted';
  return canAskAgain ? 'askable' : 'blocked';
}
