/*
 * Turns the state of a call into the one line of text that the call's layouts show. An active
 * status has its own text, a connected call shows its running clock, and an ended one is explained
 * by its error or its end reason.
 */
import type { Translate } from '@/i18n/translate';
import { formatDuration } from '@/media/playback';
import type { CallRecord } from '../rules/callRecord';

/** Formats a duration as "01:05", and from one hour on as "1:02:05". */
export const callClock = (seconds: number): string =>
  formatDuration(seconds * 1000).padStart(5, '0');

export function callStatusText(t: Translate, call: CallRecord | null): string {
  if (!call) return t('call.ended');
  switch (call.status) {
    case 'calling':
      return t(call.remoteRinging ? 'call.ringing' : 'call.calling');
    case 'ringing':
      if (call.kind === 'group') return t('call.groupRinging', { name: call.inviterName });
      return t(call.callType === 'video' ? 'call.incomingVideo' : 'call.incomingVoice');
    case 'connecting':
      return t('call.connecting');
    case 'connected':
      // A duration of 65 seconds becomes 65000 ms and is shown as "01:05".
      return callClock(call.duration);
    case 'reconnecting':
      return t('call.reconnecting');
    default:
      // An error text of the call is shown as it is, untranslated, and takes precedence over the
      // end reason.
      return call.error ?? t(endText(call));
  }
}

/**
 * The same reason reads differently on the two sides: after 'no_answer', the caller sees
 * 'call.noAnswer' and the other side 'call.missed'. An absent reason falls through to
 * 'call.ended'.
 */
function endText({ endReason, isInitiator }: CallRecord) {
  switch (endReason) {
    case 'declined':
      return 'call.declined';
    case 'busy':
      return 'call.busy';
    case 'no_answer':
      return isInitiator ? 'call.noAnswer' : 'call.missed';
    case 'cancelled':
      return isInitiator ? 'call.cancelled' : 'call.missed';
    case 'answered_elsewhere':
      return 'call.answeredElsewhere';
    case 'declined_elsewhere':
      return 'call.declinedElsewhere';
    case 'connection_lost':
      return 'call.connectionLost';
    case 'connection_failed':
      return 'call.cantConnect';
    case 'media_error':
      return 'call.mediaError';
    case 'error':
      return 'call.failed';
    default:
      return 'call.ended';
  }
}
