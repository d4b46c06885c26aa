/*
 * Computes the next state of a call between two people from its record and one event, without side
 * effects. Events on this device can end the call with a report for the server, while a server
 * status goes through followServer and produces none. An event that doesn't fit the current status
 * returns the same record, which tells OngoingCall.step that there is nothing to do.
 */
import type { Row } from '@schema';
import {
  type CallEndReason,
  type CallRecord,
  type CallStatus,
  finished,
  isCallFinished,
} from './callRecord';

export type ServerStatus = Row<'call_sessions'>['status'];
/**
 * A device reports only how a call ended, so the two statuses of a running call are excluded.
 */
export type EndReport = Exclude<ServerStatus, 'ringing' | 'active'>;

interface ServerEvent {
  type: 'SERVER_STATUS';
  status: ServerStatus;
  answeredDeviceId?: string | null;
  myDeviceId: string;
}

export type DirectEvent =
  | { type: 'ACCEPT' | 'DECLINE' | 'HANGUP' | 'RING_TIMEOUT' | 'CONNECT_TIMEOUT' }
  | { type: 'REMOTE_RINGING' | 'MEDIA_CONNECTED' | 'MEDIA_INTERRUPTED' | 'MEDIA_FAILED' }
  | { type: 'MEDIA_ERROR'; message?: string }
  | ServerEvent;

interface Step {
  /** The same object as before if the event changes nothing. */
  call: CallRecord;
  /** The status that this device has to report to the server. */
  report?: EndReport;
}

/** Returns a call between two people as it is after an event. */
export function transition(call: CallRecord, event: DirectEvent, now = Date.now()): Step {
  // Late timers and repeated server statuses end here, so the first end reason stays and is
  // reported once.
  if (isCallFinished(call.status)) return { call };
  const is = (...statuses: CallStatus[]) => statuses.includes(call.status);
  const go = (changes: Partial<CallRecord>) => ({ call: { ...call, ...changes } });
  const end = (status: CallStatus, reason: CallEndReason, report: EndReport) => ({
    call: finished(call, status, reason, now),
    report,
  });

  switch (event.type) {
    case 'ACCEPT':
      return is('ringing') ? go({ status: 'connecting' }) : { call };
    case 'DECLINE':
      return is('ringing') ? end('rejected', 'declined', 'rejected') : { call };
    case 'HANGUP':
      if (is('calling')) return end('ended', 'cancelled', 'cancelled');
      if (is('ringing')) return end('rejected', 'declined', 'rejected');
      return end('ended', 'hangup', 'ended');
    // OngoingCall.after clears its timers only at the call's end, so this can still arrive after
    // an answer and must check the status.
    case 'RING_TIMEOUT':
      return is('calling', 'ringing') ? end('missed', 'no_answer', 'missed') : { call };
    case 'CONNECT_TIMEOUT':
      return is('connecting') ? end('failed', 'connection_failed', 'failed') : { call };
    case 'REMOTE_RINGING':
      return is('calling') ? go({ remoteRinging: true }) : { call };
    case 'MEDIA_CONNECTED':
      if (!is('connecting', 'reconnecting')) return { call };
      // Keeps the first start after an interruption: connected at 10,000 and again at 60,000, the
      // call still counts from 10,000.
      return go({ status: 'connected', startedAt: call.startedAt ?? now });
    case 'MEDIA_INTERRUPTED':
      return is('connected') ? go({ status: 'reconnecting' }) : { call };
    case 'MEDIA_FAILED':
      if (is('connecting')) return end('failed', 'connection_failed', 'failed');
      return is('connected', 'reconnecting') ? end('ended', 'connection_lost', 'ended') : { call };
    // Ends the call from any unfinished status. While still calling, the server is told
    // "cancelled" instead of "failed".
    case 'MEDIA_ERROR':
      return {
        call: {
          ...finished(call, 'failed', 'media_error', now),
          error: event.message || undefined,
        },
        report: is('calling') ? 'cancelled' : 'failed',
      };
    case 'SERVER_STATUS':
      return { call: followServer(call, event, now) };
  }
}

function followServer(call: CallRecord, event: ServerEvent, now: number): CallRecord {
  const { isInitiator, status } = call;
  const { answeredDeviceId, myDeviceId } = event;
  // Only applies to the person who was called. For the caller, the answering device is the other
  // person's.
  const isAnsweredElsewhere = !isInitiator && !!answeredDeviceId && answeredDeviceId !== myDeviceId;
  const end = (final: CallStatus, reason: CallEndReason) => finished(call, final, reason, now);

  switch (event.status) {
    case 'active':
      // Only the first "active" moves the caller on. Later reloads repeat this status and then
      // leave the record as it is.
      if (status === 'calling')
        return { ...call, status: 'connecting', peerDeviceId: answeredDeviceId ?? undefined };
      return isAnsweredElsewhere ? end('ended', 'answered_elsewhere') : call;
    case 'rejected':
      // A decline on this device has already finished the record, so for the person called, this
      // one came from another device.
      return isInitiator ? end('rejected', 'declined') : end('ended', 'declined_elsewhere');
    case 'busy':
      return isInitiator ? end('rejected', 'busy') : end('ended', 'declined_elsewhere');
    case 'cancelled':
      return end(isInitiator ? 'ended' : 'missed', 'cancelled');
    case 'missed':
      return end('missed', 'no_answer');
    case 'ended':
      // A call that still rings here was never answered on this device, so it becomes a missed
      // call instead of a hangup.
      if (status === 'ringing') return end('missed', 'cancelled');
      if (status === 'calling') return end('ended', 'cancelled');
      return end('ended', isAnsweredElsewhere ? 'answered_elsewhere' : 'remote_hangup');
    case 'failed':
      // Whether the call was ever connected decides between a failed call and a lost connection.
      // Compares with undefined, because a start of 0 also counts.
      if (call.startedAt === undefined) return end('failed', 'connection_failed');
      return end('ended', 'connection_lost');
    default:
      return call;
  }
}
