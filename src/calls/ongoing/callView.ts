/*
 * Turns the internal state of a running call into the plain object that screens draw. Roster
 * entries say what a device reports about itself, and peers hold the actual connections; both are
 * matched by device id. Nothing is changed here, so the view has to be built again after each
 * change.
 */
import { tx } from '@/i18n/phrases';
import type { CallRosterEntry } from '../callRepository';
import type { ActiveCall, CallParticipant, Picture } from '../callStore';
import type { LocalMedia } from '../connection/localMedia';
import type { Peer } from '../connection/peerMesh';
import type { CallRecord } from '../rules/callRecord';
import type { CallSound } from './callSound';

interface CallState {
  record: CallRecord;
  /** The other devices in the call. */
  roster: CallRosterEntry[];
  peers: Peer[];
  local: LocalMedia | null;
  sound: CallSound;
  /** Device ids, and "local" for this device. */
  speaking: string[];
  activeSpeakerId: string | null;
  notice: string | null;
}

/** Returns what screens currently show of a call. */
export function viewOf(state: CallState): ActiveCall {
  const { record, roster, peers, local, sound, speaking, activeSpeakerId, notice } = state;
  const isGroup = record.kind === 'group';
  const isVideo = record.callType === 'video';

  // A group lists its roster, so devices without a connection yet appear as "waiting". A direct
  // call lists its connected devices instead, whose roster entry may be missing. The call type
  // then decides whether video counts as on.
  const participants = (isGroup ? roster : peers).map(({ deviceId }): CallParticipant => {
    const entry = roster.find((one) => one.deviceId === deviceId);
    const session = peers.find((one) => one.deviceId === deviceId)?.session;
    const videoEnabled = entry?.videoEnabled ?? isVideo;
    return {
      deviceId,
      name: isGroup ? entry?.name || tx('Participant') : record.peerName,
      audioMuted: entry?.audioMuted ?? false,
      videoEnabled,
      screenSharing: entry?.screenSharing ?? false,
      connection: session?.state ?? 'waiting',
      // While the connection is interrupted, show the avatar instead of a frozen frame.
      picture:
        videoEnabled && session?.state === 'connected' ? pictureOf(session.remoteStream) : null,
      speaking: speaking.includes(deviceId),
    };
  });

  // Until the microphone and camera have been started, show what the call type suggests.
  const own = local?.state ?? {
    micMuted: false,
    cameraOn: isVideo,
    screenSharing: false,
    facing: 'user',
  };
  const presenter = participants.find(({ screenSharing }) => screenSharing);
  // This device's own screen share takes precedence over that of a participant, and its picture is
  // left out meanwhile.
  return {
    ...record,
    participants,
    local: {
      ...own,
      picture: local && !own.screenSharing ? pictureOf(local.stream) : null,
      speaking: speaking.includes('local'),
      speakerOn: sound.speakerOn,
      outputMuted: sound.outputMuted,
    },
    activeSpeakerId,
    presenterId: own.screenSharing ? 'local' : (presenter?.deviceId ?? null),
    notice,
  };
}

/**
 * Returns null if no video track is live. The key joins the ids of the live tracks, so it changes
 * when a track is replaced within the same stream.
 */
function pictureOf(stream: MediaStream | null): Picture | null {
  const live = stream?.getVideoTracks().filter(({ readyState }) => readyState !== 'ended') ?? [];
  return stream && live.length > 0 ? { stream, key: live.map(({ id }) => id).join() } : null;
}
