/*
 * Runs the rules for direct calls, group calls and the active speaker as pure functions, with
 * plain records and no devices or server. The tables pass events through a transition, then
 * compare the resulting text and the direction in the history, so a change to a status or end
 * reason shows up in both. Where a duration or a pause matters, the time is passed in as a number.
 */
import { expect, test } from 'vitest';
import { t } from '@/i18n/translate';
import { callStatusText } from '../screen/callStatusText';
import { pickActiveSpeaker } from './activeSpeaker';
import { type CallRecord, callLogDirection } from './callRecord';
import { type DirectEvent, type ServerStatus, transition } from './directTransition';
import { type GroupEvent, groupTransition } from './groupTransition';

/**
 * An incoming call without startedAt, so the history counts it as missed unless an event connects
 * it or shows that the person reacted.
 */
const ringing: CallRecord = {
  id: 'call',
  kind: 'direct',
  conversationId: 'chat',
  peerId: 'bela',
  peerName: 'Bela',
  callType: 'voice',
  isInitiator: false,
  status: 'ringing',
  duration: 0,
};
/**
 * The connected call starts at 0, so the time given to a transition is also the elapsed time in
 * milliseconds. "satisfies" keeps the exact keys, which type the first column of the table below.
 */
const STARTS = {
  ringing,
  calling: { ...ringing, isInitiator: true, status: 'calling' },
  connecting: { ...ringing, status: 'connecting' },
  connected: { ...ringing, status: 'connected', startedAt: 0 },
} satisfies Record<string, CallRecord>;

const server = (status: ServerStatus, answeredDeviceId?: string): DirectEvent => ({
  type: 'SERVER_STATUS',
  status,
  answeredDeviceId,
  myDeviceId: 'phone',
});

// Columns: start, event, shown text, report to the server, direction in the history. Rows with a
// server status expect no report, because the server already knows that status.
test.for<[keyof typeof STARTS, DirectEvent, string, string | undefined, string]>([
  ['calling', { type: 'HANGUP' }, 'Call cancelled', 'cancelled', 'outgoing'],
  ['calling', { type: 'RING_TIMEOUT' }, 'No answer', 'missed', 'outgoing'],
  ['calling', { type: 'MEDIA_ERROR' }, 'Microphone or camera unavailable', 'cancelled', 'outgoing'],
  ['calling', server('busy'), 'Busy', undefined, 'outgoing'],
  ['ringing', { type: 'HANGUP' }, 'Declined', 'rejected', 'incoming'],
  ['ringing', { type: 'RING_TIMEOUT' }, 'Missed call', 'missed', 'missed'],
  ['ringing', server('ended'), 'Missed call', undefined, 'missed'],
  ['ringing', server('rejected'), 'Declined on another device', undefined, 'incoming'],
  ['connecting', server('active', 'tablet'), 'Answered on another device', undefined, 'incoming'],
  ['connecting', { type: 'CONNECT_TIMEOUT' }, "Couldn't connect", 'failed', 'missed'],
  ['connected', { type: 'MEDIA_FAILED' }, 'Connection lost', 'ended', 'incoming'],
  ['connected', server('failed'), 'Connection lost', undefined, 'incoming'],
])(
  'a call that is %s ends after %j with the text "%s"',
  ([start, event, text, report, direction]) => {
    const step = transition(STARTS[start], event);
    expect([callStatusText(t, step.call), step.report, callLogDirection(step.call)]).toEqual([
      text,
      report,
      direction,
    ]);
    // A finished call must ignore a later event and must not report its end twice.
    expect(transition(step.call, { type: 'HANGUP' })).toEqual({ call: step.call });
  },
);

test('a connected call ignores timeouts of earlier steps, and the report that this device has answered', () => {
  const events: DirectEvent[] = [
    { type: 'RING_TIMEOUT' },
    { type: 'CONNECT_TIMEOUT' },
    server('active', 'phone'),
  ];
  // Checks for the same object, not just equal content, because OngoingCall.step skips its work
  // only if the record is identical.
  for (const event of events)
    expect(transition(STARTS.connected, event).call).toBe(STARTS.connected);
});

test('the length of a call counts from its first connection, also after an interruption', () => {
  let call: CallRecord = STARTS.connected;
  // 3,725,999 ms is 3725 whole seconds, or 1:02:05. Reconnecting at that time must keep startedAt
  // at 0, otherwise the duration would be 0.
  for (const type of ['MEDIA_INTERRUPTED', 'MEDIA_CONNECTED', 'HANGUP'] as const)
    call = transition(call, { type }, 3_725_999).call;
  expect(callStatusText(t, { ...call, status: 'connected' })).toBe('1:02:05');
});

test.for<[GroupEvent['type'][], string, string]>([
  [['LEAVE'], 'Declined', 'missed'],
  [['CALL_ENDED'], 'Missed call', 'missed'],
  [['JOIN', 'RING_TIMEOUT', 'JOIN_FAILED'], 'Full', 'missed'],
  [['JOIN', 'JOINED', 'JOIN_FAILED', 'REMOVED'], 'Connection lost', 'incoming'],
])('a ringing group call ends after %j with the text "%s"', ([types, text, direction]) => {
  // Each event gets the message, but only JOIN_FAILED reads it.
  const call = types.reduce<CallRecord>(
    (before, type) => groupTransition(before, { type, message: 'Full' }),
    { ...ringing, kind: 'group' },
  );
  expect([callStatusText(t, call), callLogDirection(call)]).toEqual([text, direction]);
});

test.for([
  [{ asha: 0.05, bela: 0.07 }, 5000, 'asha'],
  [{ asha: 0.05, bela: 0.08 }, 1499, 'asha'],
  [{ asha: 0.05, bela: 0.08 }, 1500, 'bela'],
  [{ asha: 0.03, bela: 0.03 }, 1499, 'asha'],
  [{ asha: 0.03, bela: 0.03 }, 1500, null],
] as const)(
  'with levels %j, %i ms after Asha was last heard, the active speaker is %s',
  ([levels, now, key]) => {
    expect(pickActiveSpeaker(levels, { key: 'asha', heardAt: 0 }, now).key).toBe(key);
  },
);
