/*
 * Turns a ringing call, a tapped notification or a kept link into a screen while this component is
 * mounted. It draws the call window if that has an id, and otherwise the way back to a call.
 */
import { router } from 'expo-router';
import { useEffect } from 'react';
import { useCallStore } from '@/calls/callStore';
import { showArrivingCall, useCallWindow } from '@/calls/placeCall';
import { CallWindow } from '@/calls/screen/CallScreen';
import { ReturnToCall } from '@/calls/screen/ReturnToCall';
import { useAuthStore } from '@/core/auth/authStore';
import { takeKeptLink } from '../keptLink';
import { useNotificationRouting } from './useNotificationRouting';

/** Opens screens for incoming calls, tapped notifications and links. */
export function Arrivals() {
  const isDemo = useAuthStore((state) => state.isDemo);
  // The selector yields an id or null, so the effect that shows the call runs once per ringing
  // call, not on each change of its record.
  const ringingId = useCallStore(({ call }) => (call?.status === 'ringing' ? call.id : null));
  const windowId = useCallWindow(({ id }) => id);
  useNotificationRouting(!isDemo);
  useEffect(() => {
    if (!isDemo) void takeKeptLink().then((href) => href && router.push(href));
  }, [isDemo]);
  useEffect(() => {
    if (ringingId) showArrivingCall(ringingId);
  }, [ringingId]);
  return windowId ? <CallWindow id={windowId} /> : <ReturnToCall />;
}
