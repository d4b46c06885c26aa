import { useEffect, useState } from 'react';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { useWebCamera } from '@/platform/media/webCamera';
import { canHover } from '@/ui/useLayout';

const loadSheet = () => import('./CameraSheet');

/** Shows the app's own camera where the browser can't open a camera app, as on a computer. */
export function CameraHost() {
  const request = useWebCamera((state) => state.request);
  useEffect(() => {
    useWebCamera.setState({ hasHost: canHover() });
    return () => useWebCamera.setState({ hasHost: false });
  }, []);

  const [sheet, setSheet] = useState<Awaited<ReturnType<typeof loadSheet>>>();
  useEffect(() => {
    // Fails at once while offline, because the camera must not turn on by itself later.
    if (request) loadSheet().then(setSheet, request.reject);
  }, [request]);

  if (!request || !sheet) return null;
  return (
    <sheet.CameraSheet
      maxVideoSeconds={request.maxVideoSeconds}
      onPick={request.resolve}
      onError={request.reject}
    />
  );
}

// The camera is above all screens, and would continue filming over the sign-in screen.
onSignedOut(() => useWebCamera.getState().request?.resolve(null));
