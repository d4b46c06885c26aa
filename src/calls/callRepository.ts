import { callAsLastWord, callProcedure, supabase } from '@/core/backend';
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import { tx } from '@/i18n/phrases';
import type { LocalMediaState } from './connection/localMedia';
import type { CallType } from './rules/callRecord';
import type { EndReport, ServerStatus } from './rules/directTransition';

/** One device in a call. */
export interface CallRosterEntry {
  userId: string;
  deviceId: string;
  name: string | null;
  joinedAt: string;
  audioMuted: boolean;
  /** The device sends its camera or its screen. */
  videoEnabled: boolean;
  screenSharing: boolean;
}

export interface CallInvite {
  callId: string;
  conversationId: string;
  callerId: string;
  callerDeviceId: string;
  callerName: string | null;
  callType: CallType;
  isGroup: boolean;
  groupName: string | null;
}

/** A call as stored on the server. */
export interface CallRow extends CallInvite {
  status: ServerStatus;
  answeredDeviceId: string | null;
  /** Devices that are in the call now, in the order in which they joined. */
  roster: CallRosterEntry[];
}

export interface LiveGroupCall {
  callId: string;
  callType: CallType;
  participantCount: number;
}

const CALL_COLUMNS = `id, conversation_id, caller_id, caller_device_id, answered_device_id,
  call_type, status, is_group, conversations (group_name),
  caller:profiles!call_sessions_caller_id_fkey (display_name),
  call_participants (user_id, device_id, joined_at, left_at, audio_muted, video_enabled,
    screen_sharing, profiles (display_name))`;

const selectCalls = () => supabase.from('call_sessions').select(CALL_COLUMNS);
type SelectedCall = NonNullable<Awaited<ReturnType<typeof selectCalls>>['data']>[number];

const ofDevice = (callId: string, deviceId: string) => ({
  p_call_id: callId,
  p_device_id: deviceId,
});

export const callRepository = {
  /**
   * Returns the id of the new call. If the group already has a running call, returns the id of that
   * one.
   */
  start: (kind: 'direct' | 'group', conversationId: string, callType: CallType, deviceId: string) =>
    callProcedure(`start_${kind}_call`, {
      p_conversation_id: conversationId,
      p_call_type: callType,
      p_device_id: deviceId,
    }),

  /** Returns false if another device has answered first or the call is over. */
  answer: (callId: string, deviceId: string) =>
    callProcedure('answer_call', ofDevice(callId, deviceId)),

  reportEnd: (callId: string, report: EndReport) =>
    callProcedure('update_call_status', { p_call_id: callId, p_status: report }),

  join: (callId: string, deviceId: string) =>
    callProcedure('join_group_call', ofDevice(callId, deviceId)),

  leave: (callId: string, deviceId: string) =>
    callProcedure('leave_call', ofDevice(callId, deviceId)),

  /** Sent while the page closes. Leaving a direct call also ends it. */
  leaveWithPage: (callId: string, deviceId: string) =>
    callAsLastWord('leave_call', ofDevice(callId, deviceId)),

  /** Whether the server still counts this device in the call. */
  heartbeat: (callId: string, deviceId: string) =>
    callProcedure('call_heartbeat', ofDevice(callId, deviceId)),

  publishMediaState: (callId: string, deviceId: string, state: LocalMediaState) =>
    callProcedure('set_call_media_state', {
      ...ofDevice(callId, deviceId),
      p_audio_muted: state.micMuted,
      p_video_enabled: state.cameraOn || state.screenSharing,
      p_screen_sharing: state.screenSharing,
    }),

  /** Requests the push notification of a call, unless the server has already sent it. */
  async sendPush(callId: string): Promise<void> {
    const { data } = await supabase
      .from('call_sessions')
      .select('push_sent_at')
      .eq('id', callId)
      .maybeSingle();
    if (!data?.push_sent_at)
      await supabase.functions.invoke('send-push', { body: { type: 'call', call_id: callId } });
  },

  /** Returns null if the person is not part of the call, or no longer. */
  async fetchCallRow(callId: string): Promise<CallRow | null> {
    const { data } = await selectCalls().eq('id', callId).maybeSingle().throwOnError();
    return data && mapCall(data);
  },

  /** Returns the newest call that is ringing for the account. */
  async findRinging(): Promise<CallRow | null> {
    const callId = await callProcedure('get_ringing_call');
    return callId ? callRepository.fetchCallRow(callId) : null;
  },

  async getLiveGroupCall(conversationId: string): Promise<LiveGroupCall | null> {
    const { data } = await selectCalls()
      .eq('conversation_id', conversationId)
      .eq('is_group', true)
      .eq('status', 'active')
      .maybeSingle()
      .throwOnError();
    if (!data) return null;
    const { callId, callType, roster } = mapCall(data);
    return { callId, callType, participantCount: new Set(roster.map((one) => one.userId)).size };
  },

  /** Returns the newest finished direct calls of all of the account's devices. */
  async listFinished(userId: string): Promise<CallLogEntry[]> {
    const { data } = await supabase
      .from('call_sessions')
      .select(`id, caller_id, callee_id, call_type, created_at, answered_at, ended_at,
        caller:profiles!call_sessions_caller_id_fkey (display_name),
        callee:profiles!call_sessions_callee_id_fkey (display_name)`)
      .eq('is_group', false)
      .in('status', ['ended', 'missed', 'rejected', 'busy', 'cancelled', 'failed'])
      .order('created_at', { ascending: false })
      .limit(50)
      .throwOnError();
    return data.map((row) => {
      const isOwn = row.caller_id === userId;
      const talkedMs = Date.parse(row.ended_at ?? '') - Date.parse(row.answered_at ?? '');
      return {
        id: row.id,
        peerId: (isOwn && row.callee_id) || row.caller_id,
        peerName: (isOwn ? row.callee : row.caller)?.display_name ?? tx('Unknown'),
        callType: row.call_type,
        direction: isOwn ? 'outgoing' : row.answered_at ? 'incoming' : 'missed',
        duration: Math.max(0, Math.round(talkedMs / 1000)) || 0,
        createdAt: new Date(row.created_at).toISOString(),
      };
    });
  },
};

/** Reads an invite from the person's own topic, on which only the server can send. */
export const mapInvite = (payload: Record<string, unknown>): CallInvite => ({
  callId: String(payload.call_id),
  conversationId: String(payload.conversation_id),
  callerId: String(payload.caller_id),
  callerDeviceId: String(payload.caller_device_id),
  callerName: textOrNull(payload.caller_name),
  callType: payload.call_type === 'video' ? 'video' : 'voice',
  isGroup: payload.is_group === true,
  groupName: textOrNull(payload.group_name),
});

const textOrNull = (value: unknown) => (typeof value === 'string' && value ? value : null);

const mapCall = (row: SelectedCall): CallRow => ({
  ...mapInvite({
    ...row,
    call_id: row.id,
    caller_name: row.caller?.display_name,
    group_name: row.conversations?.group_name,
  }),
  status: row.status,
  answeredDeviceId: row.answered_device_id,
  roster: row.call_participants
    .filter((device) => !device.left_at)
    .map((device) => ({
      userId: device.user_id,
      deviceId: device.device_id,
      name: device.profiles?.display_name ?? null,
      joinedAt: device.joined_at,
      audioMuted: device.audio_muted,
      videoEnabled: device.video_enabled,
      screenSharing: device.screen_sharing,
    }))
    .sort((a, b) => (a.joinedAt + a.deviceId < b.joinedAt + b.deviceId ? -1 : 1)),
});
