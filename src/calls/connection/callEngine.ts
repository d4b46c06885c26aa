import type { SessionSnapshot } from '@/core/auth/session';
import { generateUUID } from '@/core/backend';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { keyDirectory } from '@/core/crypto/keyDirectory';
import { checkConnection, LiveTopic } from '@/core/liveTopic';
import { SignalAuthError, type SignalType } from '../signals/sealedSignal';
import {
  type CallPeerDevice,
  createSignalCodec,
  type OpenedSignal,
  type SignalCodec,
} from '../signals/signalCodec';
import { getPeerConfig } from './iceConfig';
import { type MeshCallbacks, PeerMesh } from './peerMesh';
import { takingTurns } from './turns';

export interface CallEngineCallbacks extends MeshCallbacks {
  /** Each time the topic is joined: what was said there meanwhile is lost. */
  onJoin(): void;
  /** The server, or somebody who poses as it, says that the call or its devices have changed. */
  onHint(): void;
  onRinging(from: CallPeerDevice): void;
  onBye(from: CallPeerDevice): void;
}

const MAX_HELD_SIGNALS = 200;

/** The topic of a call, the sealed signals on it, and the connections that they set up. */
export class CallEngine {
  /** From when there is something to send. */
  mesh: PeerMesh | null = null;
  readonly #myDeviceId: string;
  readonly #callbacks: CallEngineCallbacks;
  readonly #codec: SignalCodec;
  readonly #topic: LiveTopic;
  readonly #devices = new Map<string, Promise<CallPeerDevice | null>>();
  readonly #held: OpenedSignal[] = [];
  readonly #sending = takingTurns(({ message }) =>
    console.info('[Calls] could not send signal:', message),
  );
  readonly #receiving = takingTurns((error) => {
    if (error instanceof SignalAuthError) console.warn('[Calls] rejected signal:', error.message);
  });
  #isClosed = false;

  constructor(callId: string, me: SessionSnapshot, callbacks: CallEngineCallbacks) {
    this.#myDeviceId = me.deviceId;
    this.#callbacks = callbacks;
    this.#codec = createSignalCodec({
      callId,
      myDeviceId: me.deviceId,
      sessionId: generateUUID(),
      withSecretKey: (work) => cryptoManager.withIdentitySecretKey(me.userId, work),
      resolveDevice: (deviceId) => this.#resolveDevice(deviceId),
    });
    this.#topic = new LiveTopic(`call:${callId}`, {
      listen: (channel) =>
        channel
          .on('broadcast', { event: 'signal' }, ({ payload }) => this.#receive(payload))
          .on('broadcast', { event: 'call.status' }, callbacks.onHint)
          .on('broadcast', { event: 'call.participant' }, callbacks.onHint),
      onJoin: () => {
        callbacks.onJoin();
        for (const { session } of this.mesh?.list() ?? []) session.repeat();
      },
      onMissed: callbacks.onHint,
    });
  }

  async startMedia(localStream: MediaStream, maxPeers: number): Promise<void> {
    const config = await getPeerConfig();
    if (this.#isClosed) return;
    this.mesh = new PeerMesh({
      ...this.#callbacks,
      onPeerState: (state) => {
        // Perhaps the network has changed. The call ends before the client finds that out by itself.
        if (state === 'interrupted') checkConnection();
        this.#callbacks.onPeerState(state);
      },
      myDeviceId: this.#myDeviceId,
      config,
      localStream,
      maxPeers,
      send: (deviceId, type, data) => this.send(deviceId, type, data),
    });
    for (const signal of this.#held.splice(0)) void this.#dispatch(signal);
  }

  /** In the order of the calls. Lost while either device is not on the topic. */
  send(deviceId: string, type: SignalType, data: object = {}): void {
    if (this.#isClosed) return;
    void this.#sending(async () =>
      this.#topic.broadcast('signal', await this.#codec.seal(deviceId, type, data)),
    );
  }

  close(sendBye: boolean): void {
    if (sendBye) for (const { deviceId } of this.mesh?.list() ?? []) this.send(deviceId, 'bye');
    this.#isClosed = true;
    this.mesh?.closeAll();
    if (sendBye) void this.#sending(() => this.#topic.leave());
    else this.#topic.leave();
  }

  /** The backend is asked once in each call: only it knows that a device has been logged out. */
  #resolveDevice(deviceId: string): Promise<CallPeerDevice | null> {
    const device = this.#devices.get(deviceId) ?? keyDirectory.getActiveKey(deviceId);
    this.#devices.set(deviceId, device);
    device.catch(() => this.#devices.delete(deviceId));
    return device;
  }

  #receive(payload: unknown): void {
    void this.#receiving(async () => {
      const signal = !this.#isClosed && (await this.#codec.open(payload));
      if (signal && !this.#isClosed) void this.#dispatch(signal);
    });
  }

  async #dispatch(signal: OpenedSignal): Promise<void> {
    const { from, message } = signal;
    if (message.type === 'ringing') return this.#callbacks.onRinging(from);
    if (message.type === 'bye') return this.#callbacks.onBye(from);
    if (!this.mesh) {
      if (this.#held.length < MAX_HELD_SIGNALS) this.#held.push(signal);
      return;
    }
    try {
      if (!(await this.mesh.handleSignal(signal)) && !this.#isClosed)
        console.warn('[Calls] refused signalling from device', from.deviceId);
    } catch (error) {
      console.info('[Calls] signal handling failed:', error);
    }
  }
}
