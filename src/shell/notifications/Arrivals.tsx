import { useEffect } from 'react';
import { useCallStore } from '@/calls/callStore';
import { openCallScreen } from '@/calls/placeCall';
import { ReturnToCall } from '@/calls/screen/ReturnToCall';
import { useAuthStore } from '@/core/auth/authStore';
import { useNotificationRouting } from './useNotificationRouting';

/** Opens the screens that are asked for from outside: by a call that rings, by a notification. */
export function Arrivals() {
  const isDemo = useAuthStore((state) => state.isDemo);
  const ringingId = useCallStore(({ call }) => (call?.status === 'ringing' ? call.id : null));
  useNotificationRouting(!isDemo);
  useEffect(() => {
    if (ringingId) openCallScreen(ringingId);
  }, [ringingId]);
  return <ReturnToCall />;
}
