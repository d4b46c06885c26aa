import {
  CALLS_CHANNEL,
  callIdFromPushData,
  dismissCallNotifications,
  INCOMING_CALL_CATEGORY,
  reportCallPushed,
} from '@/calls/callNotifications';
import { applyLanguage, t } from '@/i18n/translate';
import { callAudio } from '@/platform/calls/callAudio';
import { isInForeground } from '@/platform/system/appState';
import { onDataPush, showNotification } from '@/platform/system/notifications';
import { chosenLanguage } from '../chosenLanguage';

/**
 * Calls are pushed as data, and their notifications are created here, because only those can have
 * buttons. If the push has started the app, this runs without screens, account or database.
 */

/** Ended calls. The push that ends a call can arrive before the one that makes it ring. */
const over = new Set<unknown>();

onDataPush(async (data) => {
  const { type, callId: id, callType, callerName }: Record<string, unknown> = Object(data);
  if (type === 'call_over') {
    over.add(id);
    return dismissCallNotifications(String(id));
  }

  const callId = callIdFromPushData(data);
  if (!callId) return;
  if (isInForeground()) return reportCallPushed();
  await applyLanguage(await chosenLanguage());
  if (over.has(callId)) return;
  const isShown = await showNotification({
    id: callId,
    title: typeof callerName === 'string' ? callerName : 'Halu',
    body: t(callType === 'video' ? 'call.incomingVideo' : 'call.incomingVoice'),
    data: { type: 'call', callId },
    channelId: CALLS_CHANNEL,
    categoryId: INCOMING_CALL_CATEGORY,
  });
  // While the app is in the foreground, it rings by itself.
  if (over.has(callId) || isInForeground()) await dismissCallNotifications(callId);
  else if (isShown) callAudio.stopRingtone();
});
