import { isUuid } from '@/core/uuid';
import { dismissNotifications, isNotificationShown } from '@/platform/system/notifications';

export const CALLS_CHANNEL = 'calls';
export const INCOMING_CALL_CATEGORY = 'incoming_call';
export const CALL_ACTION_ANSWER = 'answer';
export const CALL_ACTION_DECLINE = 'decline';

export function callIdFromPushData(data: unknown): string | null {
  const { type, callId, call_id }: Record<string, unknown> = Object(data);
  const id = callId ?? call_id;
  return type === 'call' && isUuid(id) ? id : null;
}

const pushListeners = new Set<() => void>();

/**
 * Calls the listener when the push of a call arrives while Halu is in the foreground. Returns the
 * function that removes the listener.
 */
export function onCallPushed(listener: () => void): () => void {
  pushListeners.add(listener);
  return () => pushListeners.delete(listener);
}

export function reportCallPushed(): void {
  for (const listener of pushListeners) listener();
}

/** All actions except the two buttons are taps on the notification itself. */
export const callNotificationAction = (actionId: string) =>
  actionId === CALL_ACTION_ANSWER || actionId === CALL_ACTION_DECLINE ? actionId : 'open';

/** Whether a call's notification is shown. It plays the ringtone by itself. */
export const isCallNotificationShown = (callId: string): Promise<boolean> =>
  isNotificationShown((data) => callIdFromPushData(data) === callId).catch(() => false);

export const dismissCallNotifications = (callId: string): Promise<void> =>
  // Ignore errors, because tapping a leftover notification does nothing.
  dismissNotifications((data) => callIdFromPushData(data) === callId).catch(() => {});
