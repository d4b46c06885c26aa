/*
 * Subscribes to notification taps and sends each one down one of two paths. Data with a call id
 * goes to the call service first, because the tapped button decides what happens to the call;
 * other data is only translated into a route.
 */
import { router } from 'expo-router';
import { useEffect } from 'react';
import { callIdFromPushData } from '@/calls/callNotifications';
import { callService } from '@/calls/callService';
import { showArrivingCall } from '@/calls/placeCall';
import { friendlyError } from '@/core/backend';
import { t } from '@/i18n/translate';
import { onTap, type Tap } from '@/platform/system/notifications';
import { notify } from '@/ui/dialogs';
import { routeForNotification } from './notificationRules';

/**
 * Kept outside the hook, so a tap that is delivered again after a remount is still recognised.
 */
const handled = new Set<string>();

/** Opens the screen of a tapped notification, once. Also works if the tap has started the app. */
export function useNotificationRouting(enabled: boolean): void {
  // What onTap returns becomes the cleanup of the effect, so it has to be the function that ends
  // the subscription.
  useEffect(() => (enabled ? onTap(follow) : undefined), [enabled]);
}

async function follow({ id, actionId, data }: Tap): Promise<void> {
  if (handled.has(id)) return;
  // Marked before the first await. Otherwise the same tap could pass the check again while the
  // call service is still working.
  handled.add(id);

  const callId = callIdFromPushData(data);
  if (!callId) {
    const route = routeForNotification(data);
    return void (route && router.navigate(route));
  }
  try {
    await callService.handleNotificationResponse(actionId, data);
    // The response can leave no current call, or another one. The screen opens only if the tapped
    // call is the current one.
    if (callService.current?.record.id === callId) showArrivingCall(callId);
  } catch (error) {
    notify(t('calls.failed'), friendlyError(error));
  }
}
