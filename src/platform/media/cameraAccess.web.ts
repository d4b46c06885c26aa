import type * as phone from './cameraAccess';
import { closeCamera } from './webCameraStream';

const ACCESS = { granted: 'granted', prompt: 'askable', denied: 'blocked' } as const;

export const CAMERA_KEEPER: typeof phone.CAMERA_KEEPER = 'browser';

export const getCameraAccess: typeof phone.getCameraAccess = async () => {
  try {
    return ACCESS[(await navigator.permissions.query({ name: 'camera' })).state];
  } catch {
    // Some browsers can't query the permission.
    return 'askable';
  }
};

export const askForCamera: typeof phone.askForCamera = async () => {
  try {
    closeCamera(await navigator.mediaDevices.getUserMedia({ video: true }));
    return 'granted';
  } catch (error) {
    // If the person only closed the browser's question, it can be asked again.
    const wasRefused = error instanceof Error && error.name === 'NotAllowedError';
    return wasRefused && (await getCameraAccess()) === 'askable' ? 'askable' : 'blocked';
  }
};
