/*
 * Replaces cameras, microphones and peer connections with plain objects. Tracks are records with a
 * random id, and streams are lists of them. A connection moves forward through its callbacks:
 * setting the local description hands out one candidate, and adding one from the other side
 * reports the connected state.
 */
import { randomUUID } from 'node:crypto';
import type * as phone from './mediaAdapter';

/**
 * Captures and transmits nothing. A connection counts as connected once it gets a candidate from
 * the other side.
 */
export const mediaAdapter: phone.MediaAdapter = {
  isAvailable: () => true,
  canShareScreen: () => true,
  getUserMedia: async (withCamera) =>
    streamOf(track('audio'), ...(withCamera ? [track('video')] : [])),
  getCamera: async () => track('video'),
  getScreen: async () => track('video'),
  switchCamera: async () => ({ facing: 'environment' }),
  // Changes the track itself, so everyone who holds it sees that it has ended.
  stopTrack: (stopped) => Object.assign(stopped, { readyState: 'ended' }),
  releaseStream() {},
  createPeer: () => new Connection() as unknown as RTCPeerConnection,
};

const track = (kind: string) =>
  ({ id: randomUUID(), kind, readyState: 'live' }) as MediaStreamTrack;

function streamOf(...tracks: MediaStreamTrack[]): MediaStream {
  return {
    // A copy, so callers can remove tracks while they go through the list.
    getTracks: () => [...tracks],
    getAudioTracks: () => tracks.filter(({ kind }) => kind === 'audio'),
    getVideoTracks: () => tracks.filter(({ kind }) => kind === 'video'),
    addTrack: (added) => void tracks.push(added),
    removeTrack: (removed) => void tracks.splice(tracks.indexOf(removed), 1),
  } as MediaStream;
}

class Connection {
  readonly #kinds: string[] = [];
  remoteDescription: RTCSessionDescriptionInit | null = null;
  iceConnectionState = 'new';
  onicecandidate = (_: object) => {};
  oniceconnectionstatechange = () => {};

  /**
   * A random id and then the kinds added so far, such as `audio video`. Two offers differ even
   * with the same tracks.
   */
  createOffer = async () => ({ sdp: [randomUUID(), ...this.#kinds].join(' ') });
  /**
   * Fields are set from top to bottom, so this must stay below `createOffer`.
   */
  createAnswer = this.createOffer;
  getStats = async () => new Map();
  close() {}

  addTrack({ kind }: MediaStreamTrack) {
    this.#kinds.push(kind);
    return { async replaceTrack() {} };
  }

  async setLocalDescription() {
    // Handlers must be set before this call, because the candidate is handed out just once for it.
    this.onicecandidate({ candidate: { candidate: 'candidate:1', sdpMid: '0' } });
  }

  async setRemoteDescription(description: RTCSessionDescriptionInit) {
    this.remoteDescription = description;
  }

  async addIceCandidate() {
    this.iceConnectionState = 'connected';
    this.oniceconnectionstatechange();
  }
}
