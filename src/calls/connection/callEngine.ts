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
  /** Called after every join and reconnect. Signals sent while offline are lost. */
  onJoin(): void;
  /**
   * The call or its devices may have changed. Not to be trusted, because any member can send this
   * event.
   */
  onHint(): void;
  onRinging(from: CallPeerDevice): void;
  onBye(from: CallPeerDevice): void;
}

const MAX_HELD_SIGNALS = 200;

/** Handles a call's topic, the encrypted signals on it, and the connections that they set up. */
export class CallEngine {
  /** Null until this device has media to send. */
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
        // The network may have changed. Check now, because the call would end before the client
        // notices by itself.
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

  /**
   * Sends signals in the order in which `send` was called. They are lost while either device is off
   * the topic.
   */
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

  /**
   * Loads each device's key once per call, because only the backend knows whether the device was
   * logged out.
   */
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
