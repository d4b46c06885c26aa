import type { CallLogEntry } from '@/core/storage/callLogEntry';

export type CallType = 'voice' | 'video';

export type CallStatus =
  | 'calling'
  | 'ringing'
  | 'connecting'
  | 'connected'
  | 'reconnecting'
  | 'ended'
  | 'rejected'
  | 'missed'
  | 'failed';

export type CallEndReason =
  | 'declined'
  | 'cancelled'
  | 'hangup'
  | 'no_answer'
  | 'connection_failed'
  | 'connection_lost'
  | 'media_error'
  | 'answered_elsewhere'
  | 'declined_elsewhere'
  | 'busy'
  | 'remote_hangup'
  | 'error';

/**
 * A call as this device knows it. Each change creates a new record. The record of a finished call
 * never changes.
 */
export interface CallRecord {
  id: string;
  kind: 'direct' | 'group';
  conversationId: string;
  /** Id of the other person, or of the group's conversation. */
  peerId: string;
  peerName: string;
  /** The other person's device in a direct call, once the server has reported it. */
  peerDeviceId?: string;
  /** Name of the person who has started the group call that rings here. */
  inviterName?: string;
  callType: CallType;
  isInitiator: boolean;
  status: CallStatus;
  /** In seconds. */
  duration: number;
  /**
   * When the call was first connected, by the device's clock. Only used to compute the duration.
   */
  startedAt?: number;
  endReason?: CallEndReason;
  /** An error message that is shown to the person. */
  error?: string;
  /** The other person's device has reported that it rings. */
  remoteRinging?: boolean;
}

export const TERMINAL_STATUSES: CallStatus[] = ['ended', 'rejected', 'missed', 'failed'];
export const RING_MS = 45_000;
export const GROUP_PREFIX = 'group:';

export const isCallFinished = (status: CallStatus): boolean => TERMINAL_STATUSES.includes(status);

/** True from starting or accepting a call until it ends. */
export const isInCall = (status: CallStatus): boolean =>
  status !== 'ringing' && !isCallFinished(status);

export const elapsedSeconds = ({ startedAt }: CallRecord, now: number): number =>
  startedAt === undefined ? 0 : Math.max(0, Math.floor((now - startedAt) / 1000));

export const finished = (
  call: CallRecord,
  status: CallStatus,
  endReason: CallEndReason,
  now: number,
): CallRecord => ({ ...call, status, endReason, duration: elapsedSeconds(call, now) });

const DECLINED: (CallEndReason | undefined)[] = ['declined', 'declined_elsewhere'];

export function callLogDirection(call: CallRecord): CallLogEntry['direction'] {
  if (call.isInitiator) return 'outgoing';
  const wasSeenTo =
    call.endReason === 'answered_elsewhere' ||
    (call.kind === 'direct' && DECLINED.includes(call.endReason));
  return call.startedAt !== undefined || wasSeenTo ? 'incoming' : 'missed';
}

/** @param now The time by the server's clock. */
export const logEntryOf = (call: CallRecord, now: number): CallLogEntry => ({
  id: call.id,
  peerId: call.kind === 'group' ? GROUP_PREFIX + call.conversationId : call.peerId,
  peerName: call.peerName,
  callType: call.callType,
  direction: callLogDirection(call),
  duration: call.duration,
  createdAt: new Date(now - call.duration * 1000).toISOString(),
});
