import { friendlyError } from '@/core/backend';
import { callRepository } from '../callRepository';
import { LocalMedia } from '../connection/localMedia';
import type { PeerState } from '../connection/peerSession';
import { RING_MS } from '../rules/callRecord';
import { type DirectEvent, type ServerStatus, transition } from '../rules/directTransition';
import type { CallPeerDevice } from '../signals/signalCodec';
import { OngoingCall } from './ongoingCall';

const CONNECT_MS = 30_000;
const DEMO_RING_MS = 4000;
/** How often to report that this device rings. The caller may join the topic late. */
const SAY_RINGING_MS = 2500;

const PEER_EVENTS: Partial<Record<PeerState, DirectEvent>> = {
  connected: { type: 'MEDIA_CONNECTED' },
  interrupted: { type: 'MEDIA_INTERRUPTED' },
  failed: { type: 'MEDIA_FAILED' },
};

/**
 * A call between two people. The device that answers sends the first offer to the caller's device.
 */
export class DirectCall extends OngoingCall {
  #isAccepted = false;
  #answeredDeviceId: string | null = null;

  /** Starts a call that the server has just created. */
  place(local: LocalMedia): void {
    this.keep(local);
    this.#open();
    void this.engine?.startMedia(local.stream, 1);
    this.sound.dial();
    this.onJoined();
    this.askForPush();
  }

  /** Starts a call in the demo, where nobody answers. */
  pretend(): void {
    this.after(DEMO_RING_MS, () => this.#raise({ type: 'RING_TIMEOUT' }));
  }

  ring(): void {
    this.#open();
    this.startRinging();
    this.every(SAY_RINGING_MS, () => this.#sayRinging());
  }

  async accept(): Promise<void> {
    if (this.record.status !== 'ringing' || this.#isAccepted) return;
    this.#isAccepted = true;
    this.stopRinging();
    const local = await LocalMedia.start(this.record.callType === 'video').catch((error) =>
      this.#raise({ type: 'MEDIA_ERROR', message: friendlyError(error) }),
    );
    if (!local || !this.keep(local)) return;
    this.#raise({ type: 'ACCEPT' });

    if (!(await this.#claim())) return this.onDropped();
    if (this.isOver) return;
    this.onJoined();
    await this.engine?.startMedia(local.stream, 1);
    const { peerDeviceId, peerId } = this.record;
    if (peerDeviceId) this.engine?.mesh?.connect(peerDeviceId, peerId);
  }

  decline(): void {
    this.#raise({ type: 'DECLINE' });
  }

  hangUp(): void {
    this.#raise({ type: 'HANGUP' });
  }

  onServerStatus(status: ServerStatus, answeredDeviceId: string | null): void {
    this.#answeredDeviceId ??= answeredDeviceId;
    this.#raise({ type: 'SERVER_STATUS', status, answeredDeviceId, myDeviceId: this.me.deviceId });
  }

  protected onDropped(): void {
    this.onServerStatus('ended', null);
  }

  #open(): void {
    this.openEngine({
      onJoin: () => {
        this.#sayRinging();
        void this.refresh();
      },
      admitPeer: async (device) => {
        // The offer can arrive before the server reports that the call was answered.
        if (!this.record.peerDeviceId) await this.refresh();
        return this.#isPeer(device);
      },
      onPeerState: (state) => {
        const event = PEER_EVENTS[state];
        if (event) this.#raise(event);
      },
      onRinging: ({ userId }) => {
        if (userId === this.record.peerId) this.#raise({ type: 'REMOTE_RINGING' });
      },
      onBye: (device) => {
        if (this.#isPeer(device) && this.record.status !== 'ringing') this.onDropped();
      },
    });
    this.after(RING_MS, () => this.#raise({ type: 'RING_TIMEOUT' }));
  }

  #isPeer({ deviceId, userId }: CallPeerDevice): boolean {
    return deviceId === this.record.peerDeviceId && userId === this.record.peerId;
  }

  #sayRinging(): void {
    const { status, peerDeviceId } = this.record;
    if (status === 'ringing' && peerDeviceId) this.engine?.send(peerDeviceId, 'ringing');
  }

  /**
   * Returns whether this device has the call. If the server refuses or its response is lost, the
   * call's row shows which device has it.
   */
  async #claim(): Promise<boolean> {
    const { deviceId } = this.me;
    if (await callRepository.answer(this.record.id, deviceId).catch(() => false)) return true;
    await this.refresh();
    return this.#answeredDeviceId === deviceId;
  }

  #raise(event: DirectEvent): void {
    const { call, report } = transition(this.record, event);
    if (call.status === 'connecting' && this.record.status !== 'connecting') {
      this.sound.talk();
      this.after(CONNECT_MS, () => this.#raise({ type: 'CONNECT_TIMEOUT' }));
    }
    this.step(call, () =>
      report && !this.me.isDemo ? callRepository.reportEnd(call.id, report) : undefined,
    );
  }
}
