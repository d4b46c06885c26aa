import { create } from 'zustand';
import type { PickedFile } from './pickedFile';
import { whenInterrupted } from './whenInterrupted';

interface WebCameraRequest {
  maxVideoSeconds?: number;
  resolve(file: PickedFile | null): void;
  reject(error: unknown): void;
}

interface WebCameraState {
  /** Whether a component draws the camera. */
  hasHost: boolean;
  request: WebCameraRequest | null;
}

/**
 * A computer has no camera app that a browser could open, so the app draws its own. On the phone
 * there is never a request.
 */
export const useWebCamera = create<WebCameraState>()(() => ({ hasHost: false, request: null }));

export const askWebCamera = (maxVideoSeconds?: number): Promise<PickedFile | null> =>
  new Promise<PickedFile | null>((resolve, reject) =>
    useWebCamera.setState({ request: { maxVideoSeconds, resolve, reject } }),
  ).finally(() => useWebCamera.setState({ request: null }));

whenInterrupted(() => useWebCamera.getState().request?.resolve(null));
