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

/** Called when a call is pushed while Halu is in front. Returns the function that ends this. */
export function onCallPushed(listener: () => void): () => void {
  pushListeners.add(listener);
  return () => pushListeners.delete(listener);
}

export function reportCallPushed(): void {
  for (const listener of pushListeners) listener();
}

/** Anything but the two buttons is a tap on the notification itself. */
export const callNotificationAction = (actionId: string) =>
  actionId === CALL_ACTION_ANSWER || actionId === CALL_ACTION_DECLINE ? actionId : 'open';

/** It rings by itself. */
export const isCallNotificationShown = (callId: string): Promise<boolean> =>
  isNotificationShown((data) => callIdFromPushData(data) === callId).catch(() => false);

export const dismissCallNotifications = (callId: string): Promise<void> =>
  // One that stays does nothing when it is tapped.
  dismissNotifications((data) => callIdFromPushData(data) === callId).catch(() => {});
