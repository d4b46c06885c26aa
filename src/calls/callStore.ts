import { create } from 'zustand';
import type { LocalMediaState } from './connection/localMedia';
import type { PeerState } from './connection/peerSession';
import type { CallRecord } from './rules/callRecord';

/** Streams change in place; this is made anew with each change. */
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
  /** Null while there is nothing to show. */
  picture: Picture | null;
  speaking: boolean;
}

export interface LocalParticipant extends LocalMediaState {
  /** Of the camera. */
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
  /** Why a control has not worked, for a few seconds. */
  notice: string | null;
}

/** The one call of this device, also for a moment after its end. Written by the call service. */
export const useCallStore = create<{ call: ActiveCall | null }>()(() => ({ call: null }));
