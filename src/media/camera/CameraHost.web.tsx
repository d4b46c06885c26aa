import { lazy, Suspense, useEffect } from 'react';
import { useWebCamera } from '@/platform/media/webCamera';
import { canHover } from '@/ui/useLayout';

const CameraSheet = lazy(() => import('./CameraSheet'));

/** Draws the camera where the browser has none to open, as on a computer. */
export function CameraHost() {
  const request = useWebCamera((state) => state.request);
  useEffect(() => {
    useWebCamera.setState({ hasHost: canHover() });
    return () => useWebCamera.setState({ hasHost: false });
  }, []);
  return (
    <Suspense>
      {request && (
        <CameraSheet
          maxVideoSeconds={request.maxVideoSeconds}
          onPick={request.resolve}
          onError={request.reject}
        />
      )}
    </Suspense>
  );
}
