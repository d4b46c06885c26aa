import { create } from 'zustand';
import type { PickedFile } from './pickedFile';
import { whenInterrupted } from './whenInterrupted';

interface WebCameraRequest {
  maxVideoSeconds?: number;
  resolve(file: PickedFile | null): void;
  reject(error: unknown): void;
}

interface WebCameraState {
  /** Whether a component that shows the camera is mounted. */
  hasHost: boolean;
  request: WebCameraRequest | null;
}

/**
 * Requests to Halu's own camera view, because browsers can't open a camera app on a computer. On
 * phones, there are never any requests.
 */
export const useWebCamera = create<WebCameraState>()(() => ({ hasHost: false, request: null }));

export const askWebCamera = (maxVideoSeconds?: number): Promise<PickedFile | null> =>
  new Promise<PickedFile | null>((resolve, reject) =>
    useWebCamera.setState({ request: { maxVideoSeconds, resolve, reject } }),
  ).finally(() => useWebCamera.setState({ request: null }));

whenInterrupted(() => useWebCamera.getState().request?.resolve(null));
