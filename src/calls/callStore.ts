import { create } from 'zustand';
import type { LocalMediaState } from './connection/localMedia';
import type { PeerState } from './connection/peerSession';
import type { CallRecord } from './rules/callRecord';

/** A stream with video. Streams change in place, so each change creates a new `Picture`. */
export interface Picture {
  stream: MediaStream;
  /** Changes with the stream's live video tracks. */
  key: string;
}

/** Another device in the call. */
export interface CallParticipant {
  deviceId: string;
  name: string;
  audioMuted: boolean;
  videoEnabled: boolean;
  screenSharing: boolean;
  connection: PeerState | 'waiting';
  /** Null while the device has no video to show. */
  picture: Picture | null;
  speaking: boolean;
}

export interface LocalParticipant extends LocalMediaState {
  /** Video of this device's camera. */
  picture: Picture | null;
  speaking: boolean;
  speakerOn: boolean;
  outputMuted: boolean;
}

export interface ActiveCall extends CallRecord {
  participants: CallParticipant[];
  local: LocalParticipant;
  /** A device id, or "local". */
  activeSpeakerId: string | null;
  presenterId: string | null;
  /** Shown for a few seconds when a button has not worked. */
  notice: string | null;
}

/** This device's call, which stays for a moment after its end. Only the call service changes it. */
export const useCallStore = create<{ call: ActiveCall | null }>()(() => ({ call: null }));
