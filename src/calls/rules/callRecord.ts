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

/** A call as this device knows it. Each step makes a new record; a finished one never changes. */
export interface CallRecord {
  id: string;
  kind: 'direct' | 'group';
  conversationId: string;
  /** The other person, or the conversation of a group. */
  peerId: string;
  peerName: string;
  /** Of a direct call, once the server has named it. */
  peerDeviceId?: string;
  /** Who has started the group call that rings here. */
  inviterName?: string;
  callType: CallType;
  isInitiator: boolean;
  status: CallStatus;
  /** In seconds. */
  duration: number;
  /** When it was first connected, by the device's clock: only the length follows from it. */
  startedAt?: number;
  endReason?: CallEndReason;
  /** For the person. */
  error?: string;
  /** The other person's device has said that it rings. */
  remoteRinging?: boolean;
}

export const TERMINAL_STATUSES: CallStatus[] = ['ended', 'rejected', 'missed', 'failed'];
export const RING_MS = 45_000;
export const GROUP_PREFIX = 'group:';

export const isCallFinished = (status: CallStatus): boolean => TERMINAL_STATUSES.includes(status);

/** From placing or accepting a call to its end. */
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

/** @param now by the server's clock */
export const logEntryOf = (call: CallRecord, now: number): CallLogEntry => ({
  id: call.id,
  peerId: call.kind === 'group' ? GROUP_PREFIX + call.conversationId : call.peerId,
  peerName: call.peerName,
  callType: call.callType,
  direction: callLogDirection(call),
  duration: call.duration,
  createdAt: new Date(now - call.duration * 1000).toISOString(),
});
