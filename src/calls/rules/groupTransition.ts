import { type CallRecord, finished, isCallFinished } from './callRecord';

/**
 * Limits people, not devices. Each device sends to every other, and a phone can do that for seven.
 */
export const GROUP_CALL_MAX_PARTICIPANTS = 8;

export type GroupEvent =
  | { type: 'JOIN' | 'JOINED' | 'JOINED_ELSEWHERE' | 'DECLINE' | 'RING_TIMEOUT' }
  | { type: 'LEAVE' | 'CALL_ENDED' | 'REMOVED' }
  | { type: 'JOIN_FAILED'; message: string };

/**
 * Returns a group call as it is after an event. Returns the same object if the event changes
 * nothing.
 */
export function groupTransition(call: CallRecord, event: GroupEvent, now = Date.now()): CallRecord {
  if (isCallFinished(call.status)) return call;
  const rings = call.status === 'ringing';

  switch (event.type) {
    case 'JOIN':
      return rings ? { ...call, status: 'connecting' } : call;
    case 'JOINED':
      return call.status === 'connecting' ? { ...call, status: 'connected', startedAt: now } : call;
    case 'JOINED_ELSEWHERE':
      return rings ? finished(call, 'ended', 'answered_elsewhere', now) : call;
    case 'JOIN_FAILED':
      if (call.status === 'connected') return call;
      return { ...finished(call, 'failed', 'error', now), error: event.message };
    case 'DECLINE':
      return rings ? finished(call, 'rejected', 'declined', now) : call;
    case 'RING_TIMEOUT':
      return rings ? finished(call, 'missed', 'no_answer', now) : call;
    case 'LEAVE':
      if (rings) return finished(call, 'rejected', 'declined', now);
      return finished(call, 'ended', 'hangup', now);
    case 'CALL_ENDED':
      if (rings) return finished(call, 'missed', 'cancelled', now);
      return finished(call, 'ended', 'remote_hangup', now);
    case 'REMOVED':
      return finished(call, 'ended', 'connection_lost', now);
  }
}
