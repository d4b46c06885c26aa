import { useEffect, useState } from 'react';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { useWebCamera } from '@/platform/media/webCamera';
import { canHover } from '@/ui/useLayout';

const loadSheet = () => import('./CameraSheet');

/** Draws the camera where the browser has none to open, as on a computer. */
export function CameraHost() {
  const request = useWebCamera((state) => state.request);
  useEffect(() => {
    useWebCamera.setState({ hasHost: canHover() });
    return () => useWebCamera.setState({ hasHost: false });
  }, []);

  const [sheet, setSheet] = useState<Awaited<ReturnType<typeof loadSheet>>>();
  useEffect(() => {
    // Without a line it fails at once: a camera must not come on by itself later.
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

// It lies above the screens, and would go on filming over the sign-in.
onSignedOut(() => useWebCamera.getState().request?.resolve(null));
