import { KeyedMutex } from '@/core/keyedMutex';
import type { Levels } from '../rules/activeSpeaker';
import type { SignalType } from '../signals/sealedSignal';
import type { CallPeerDevice, OpenedSignal } from '../signals/signalCodec';
import { parseCandidates, parseSdpPayload } from '../signals/signalData';
import type { PeerConfig } from './iceConfig';
import { PeerSession, type PeerState } from './peerSession';

export interface Peer {
  deviceId: string;
  userId: string;
  session: PeerSession;
  /** Id of the other device's stay in the call. Missing until its first signal. */
  sid?: string;
}

export interface MeshCallbacks {
  /** Decides whether to accept an offer from a device that has no connection yet. */
  admitPeer(device: CallPeerDevice): Promise<boolean>;
  onPeerState(state: PeerState): void;
  /** A peer or its stream was added or removed. */
  onChange(): void;
}

interface MeshOptions extends MeshCallbacks {
  myDeviceId: string;
  config: PeerConfig;
  localStream: MediaStream;
  maxPeers: number;
  send(deviceId: string, type: SignalType, data: object): void;
}

/**
 * Whether this device gives way when two offers cross. Both devices compute it from their ids, so
 * they agree without a message.
 */
export const isPolite = (myDeviceId: string, otherDeviceId: string) => myDeviceId > otherDeviceId;

/** One connection to each other device of a call. */
export class PeerMesh {
  readonly #options: MeshOptions;
  readonly #peers = new Map<string, Peer>();
  readonly #queues = new KeyedMutex();
  #isClosed = false;

  constructor(options: MeshOptions) {
    this.#options = options;
  }

  list(): Peer[] {
    return [...this.#peers.values()];
  }

  /** Dials a device, unless it has a connection already. */
  connect(deviceId: string, userId: string): void {
    if (!this.#peers.has(deviceId)) void this.#add(deviceId, userId)?.session.negotiate();
  }

  /**
   * Handles the signals of each device one after another. Returns false if the device's offer is
   * refused.
   */
  handleSignal({ from, message }: OpenedSignal): Promise<boolean> {
    const { type, data, sid } = message;
    return this.#queues.run(from.deviceId, async () => {
      const isNew = type === 'offer' && !this.#peers.has(from.deviceId);
      if (isNew && !(await this.#admit(from))) return false;
      const peer = this.#peers.get(from.deviceId);
      if (!peer || peer.userId !== from.userId) return true;
      // The first signal of the other device's stay is an offer if it has dialled, and an answer if
      // this device has. Candidates can arrive before the answer.
      if (isNew || type === 'answer') peer.sid ??= sid;
      // Ignore signals of other stays. A later stay may not be in the server's table yet, but its
      // signals are repeated.
      if (peer.sid ? peer.sid !== sid : type !== 'candidates') return true;

      const { session } = peer;
      const [offer, answer] = [parseSdpPayload(data, 'offer'), parseSdpPayload(data, 'answer')];
      if (type === 'offer' && offer) await session.handleOffer(offer);
      if (type === 'answer' && answer) await session.handleAnswer(answer);
      if (type === 'candidates') await session.addRemoteCandidates(parseCandidates(data));
      if (type === 'restart') session.onRestartRequested();
      return true;
    });
  }

  remove(deviceId: string): void {
    this.#peers.get(deviceId)?.session.close();
    if (this.#peers.delete(deviceId)) this.#options.onChange();
  }

  async setMicrophone(track: MediaStreamTrack): Promise<void> {
    await Promise.all(this.list().map(({ session }) => session.setMicrophone(track)));
  }

  async setVideoTrack(track: MediaStreamTrack | null): Promise<void> {
    await Promise.all(this.list().map(({ session }) => session.setVideoTrack(track)));
  }

  async audioLevels(): Promise<Levels> {
    const levels: Levels = {};
    let local = 0;
    await Promise.all(
      this.list().map(async ({ deviceId, session }) => {
        const { inbound, outbound } = await session.audioLevels();
        levels[deviceId] = inbound;
        local = Math.max(local, outbound);
      }),
    );
    return { ...levels, local };
  }

  closeAll(): void {
    this.#isClosed = true;
    for (const { session } of this.list()) session.close();
    this.#peers.clear();
  }

  async #admit(device: CallPeerDevice): Promise<boolean> {
    const { deviceId, userId } = device;
    if (!(await this.#options.admitPeer(device))) return false;
    return this.#peers.has(deviceId) || this.#add(deviceId, userId) !== null;
  }

  #add(deviceId: string, userId: string): Peer | null {
    const { myDeviceId, config, localStream, maxPeers, send, onChange, onPeerState } =
      this.#options;
    if (this.#isClosed || this.#peers.size >= maxPeers) return null;
    const session = new PeerSession({
      polite: isPolite(myDeviceId, deviceId),
      config,
      localStream,
      send: (type, data) => send(deviceId, type, data),
      onRemoteStream: onChange,
      onConnectionChange: onPeerState,
    });
    const peer = { deviceId, userId, session };
    this.#peers.set(deviceId, peer);
    onChange();
    return peer;
  }
}
