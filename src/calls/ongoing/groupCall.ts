import { friendlyError } from '@/core/backend';
import { tx } from '@/i18n/phrases';
import { type CallRosterEntry, type CallRow, callRepository } from '../callRepository';
import { LocalMedia } from '../connection/localMedia';
import { RING_MS } from '../rules/callRecord';
import type { ServerStatus } from '../rules/directTransition';
import {
  GROUP_CALL_MAX_PARTICIPANTS,
  type GroupEvent,
  groupTransition,
} from '../rules/groupTransition';
import { OngoingCall } from './ongoingCall';

const CALL_IS_FULL = '53400';
/**
 * The server limits only the number of people. Their second devices can join, too, and need
 * connections.
 */
const MAX_PEERS = 2 * GROUP_CALL_MAX_PARTICIPANTS - 1;

/**
 * A group call, in which every device is connected to every other. Only the server's table decides
 * which devices are accepted, dialled or dropped, because any member of the group can send anything
 * on the topic.
 */
export class GroupCall extends OngoingCall {
  readonly #joining = Promise.withResolvers<void>();
  /**
   * Devices that joined after this one. They dial this device, so that first offers never cross.
   */
  #later: CallRosterEntry[] = [];

  /** Starts a call that the server has just created. */
  start(local: LocalMedia): void {
    this.askForPush();
    void this.enter(local);
  }

  ring(): void {
    this.#open();
    this.startRinging();
    this.after(RING_MS, () => this.#raise({ type: 'RING_TIMEOUT' }));
  }

  async accept(): Promise<void> {
    if (this.record.status !== 'ringing') return;
    this.stopRinging();
    this.#raise({ type: 'JOIN' });
    const withCamera = this.record.callType === 'video';
    const local = await LocalMedia.start(withCamera).catch((error) => this.#fail(error));
    if (local) await this.enter(local);
  }

  async enter(local: LocalMedia): Promise<void> {
    if (!this.keep(local)) return;
    if (!this.engine) this.#open();
    this.emit();
    await this.engine?.startMedia(local.stream, MAX_PEERS);
    if (this.isOver) return;
    try {
      await callRepository.join(this.record.id, this.me.deviceId);
    } catch (error) {
      return this.#fail(error);
    }
    // The person has hung up while joining. Leave, because the others would wait for this device
    // for a minute.
    if (this.isOver) return void (await this.#leave().catch(() => {}));

    this.onJoined();
    this.#joining.resolve();
    this.sound.talk();
    await this.refresh();
    this.#raise({ type: 'JOINED' });
  }

  decline(): void {
    this.#raise({ type: 'DECLINE' });
  }

  hangUp(): void {
    this.#raise({ type: 'LEAVE' });
  }

  onServerStatus(status: ServerStatus): void {
    if (status === 'ended') this.#raise({ type: 'CALL_ENDED' });
  }

  protected onDropped(): void {
    this.#raise({ type: 'REMOVED' });
  }

  protected override onRoster({ roster }: CallRow, before: CallRosterEntry[]): void {
    if (this.roster.some(({ userId }) => userId === this.me.userId))
      this.#raise({ type: 'JOINED_ELSEWHERE' });

    const mesh = this.engine?.mesh;
    // A device that has left and rejoined needs a new connection.
    for (const { deviceId, joinedAt } of before)
      if (!roster.some((now) => now.deviceId === deviceId && now.joinedAt === joinedAt))
        mesh?.remove(deviceId);

    const place = roster.findIndex(({ deviceId }) => deviceId === this.me.deviceId);
    this.#later = roster.slice(place + 1);
    if (this.isJoined && place > 0)
      for (const { deviceId, userId } of roster.slice(0, place)) mesh?.connect(deviceId, userId);
  }

  #open(): void {
    this.openEngine({
      admitPeer: async ({ deviceId, userId }) => {
        await this.#joining.promise;
        // The known roster may show an earlier stay of the device. When that stay is removed, the
        // new connection would end with it.
        const known = this.roster;
        await this.refresh();
        return (
          this.roster !== known &&
          this.#later.some((one) => one.deviceId === deviceId && one.userId === userId)
        );
      },
    });
  }

  #fail(error: unknown): void {
    const max = GROUP_CALL_MAX_PARTICIPANTS;
    const message =
      (error as { code?: string }).code === CALL_IS_FULL
        ? tx('This call is full. Group calls are limited to {{max}} people.', { max })
        : friendlyError(error, "Couldn't join the call");
    this.#raise({ type: 'JOIN_FAILED', message });
  }

  #leave(): Promise<unknown> {
    return callRepository.leave(this.record.id, this.me.deviceId);
  }

  #raise(event: GroupEvent): void {
    this.step(groupTransition(this.record, event), () =>
      this.isJoined ? this.#leave() : undefined,
    );
  }
}
