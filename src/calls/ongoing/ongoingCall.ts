import type { SessionSnapshot } from '@/core/auth/session';
import { serverNow } from '@/core/serverClock';
import { t } from '@/i18n/translate';
import { callAudio } from '@/platform/calls/callAudio';
import { keepTimersRunning, showOngoingCall } from '@/platform/calls/inBackground';
import { isInForeground, onForegroundChange } from '@/platform/system/appState';
import { onPageEnd } from '@/platform/system/page';
import { dismissCallNotifications, isCallNotificationShown } from '../callNotifications';
import { type CallRosterEntry, type CallRow, callRepository } from '../callRepository';
import type { ActiveCall } from '../callStore';
import { CallEngine, type CallEngineCallbacks } from '../connection/callEngine';
import { prefetchIceServers } from '../connection/iceConfig';
import type { LocalMedia } from '../connection/localMedia';
import { takingTurns } from '../connection/turns';
import { logCall } from '../history/callHistory';
import { type Levels, NO_SPEAKER, pickActiveSpeaker, speakingIn } from '../rules/activeSpeaker';
import { type CallRecord, elapsedSeconds, isCallFinished, logEntryOf } from '../rules/callRecord';
import type { ServerStatus } from '../rules/directTransition';
import { CallSound } from './callSound';
import { viewOf } from './callView';

const HEARTBEAT_MS = 20_000;
const LEVELS_MS = 500;
const NOTICE_MS = 4000;
const PUSH_FALLBACK_MS = 1500;

/**
 * What direct and group calls have in common, from the first ring to the entry in the history.
 * After the call's end, work that is still pending no longer changes it.
 */
export abstract class OngoingCall {
  record: CallRecord;
  local: LocalMedia | null = null;
  readonly sound: CallSound;
  /** Resolves when the end of the call was reported and logged. */
  ending: Promise<unknown> = Promise.resolve();

  protected readonly me: SessionSnapshot;
  protected engine: CallEngine | null = null;
  /** The other devices in the call, according to the server's table. */
  protected roster: CallRosterEntry[] = [];
  /** Whether the server counts this device as part of the call. */
  protected isJoined = false;

  readonly #onChange: () => void;
  /** Called when the call ends, to stop its timers and listeners. */
  readonly #stops: (() => void)[] = [];
  readonly #letTimersRest = keepTimersRunning();
  // Errors are ignored, because the next heartbeat retries.
  readonly #reading = takingTurns(() => {});
  readonly #publishing = takingTurns(() => {});
  #nextReading: Promise<void> | null = null;
  #published = '';
  #isRinging = false;
  #levels: Levels = {};
  #speaker = NO_SPEAKER;
  #notice: { text: string } | null = null;

  constructor(record: CallRecord, me: SessionSnapshot, onChange: () => void) {
    this.record = record;
    this.me = me;
    this.sound = new CallSound(record);
    this.#onChange = onChange;
  }

  /** Starts ringing for an incoming call. */
  abstract ring(): void;
  abstract accept(): Promise<void>;
  abstract decline(): void;
  abstract hangUp(): void;
  /**
   * Only called with a status from the server itself, from the person's topic or from the table.
   */
  abstract onServerStatus(status: ServerStatus, answeredDeviceId: string | null): void;
  /** Called when the server no longer counts this device as part of the call. */
  protected abstract onDropped(): void;
  protected onRoster(_row: CallRow, _before: CallRosterEntry[]): void {}

  get isOver(): boolean {
    return isCallFinished(this.record.status);
  }

  view(): ActiveCall {
    return viewOf({
      record: this.record,
      roster: this.roster,
      peers: this.engine?.mesh?.list() ?? [],
      local: this.local,
      sound: this.sound,
      speaking: speakingIn(this.#levels),
      activeSpeakerId: this.#speaker.key,
      notice: this.#notice?.text ?? null,
    });
  }

  emit(): void {
    if (!this.isOver) this.sound.play(this.engine?.mesh?.list() ?? []);
    this.#onChange();
  }

  showNotice(text: string): void {
    if (this.isOver) return;
    const notice = { text };
    this.#notice = notice;
    this.emit();
    this.after(NOTICE_MS, () => {
      if (this.#notice === notice) this.#notice = null;
      this.emit();
    });
  }

  protected after(delayMs: number, work: () => void): void {
    const timer = setTimeout(work, delayMs);
    this.#stops.push(() => clearTimeout(timer));
  }

  protected every(periodMs: number, work: () => void): void {
    const timer = setInterval(work, periodMs);
    this.#stops.push(() => clearInterval(timer));
  }

  protected openEngine(own: Pick<CallEngineCallbacks, 'admitPeer'> & Partial<CallEngineCallbacks>) {
    const [emit, refresh] = [() => this.emit(), () => void this.refresh()];
    this.engine = new CallEngine(this.record.id, this.me, {
      onHint: refresh,
      onJoin: refresh,
      onChange: emit,
      onPeerState: emit,
      onRinging() {},
      onBye() {},
      ...own,
    });
  }

  /**
   * In the foreground, Halu plays the ringtone. In the background, the notification does as soon as
   * it is shown.
   */
  protected startRinging(): void {
    prefetchIceServers();
    this.#isRinging = true;
    const ring = async () => {
      if (isInForeground()) void dismissCallNotifications(this.record.id);
      else if (await isCallNotificationShown(this.record.id)) return;
      if (this.#isRinging) callAudio.startRingtone();
    };
    this.#stops.push(
      onForegroundChange((isInFront) => void (isInFront && ring())),
      () => this.stopRinging(),
    );
    void ring();
  }

  protected stopRinging(): void {
    this.#isRinging = false;
    callAudio.stopRingtone();
  }

  /**
   * Uses the opened microphone for this call. If the call has ended, closes it and returns false.
   */
  protected keep(local: LocalMedia): boolean {
    if (this.isOver) {
      local.stop();
      return false;
    }
    this.local = local;
    const showInBackground = () =>
      showOngoingCall({ title: t('call.ongoing'), text: t('call.return') });
    local.listeners = {
      onMicrophone: (track) => this.engine?.mesh?.setMicrophone(track),
      onSendTrack: (track) => this.engine?.mesh?.setVideoTrack(track),
      onChange: () => {
        // Repeat this after each change, because the person may have allowed the camera only now.
        showInBackground();
        this.#publishMediaState();
        this.emit();
      },
    };
    this.#stops.push(
      showInBackground(),
      // The system refuses this to an app that has just gone to the background, so repeat it when
      // it returns.
      onForegroundChange((isInFront) => isInFront && showInBackground()),
    );
    void dismissCallNotifications(this.record.id);
    this.every(LEVELS_MS, () => void this.#pollLevels());
    return true;
  }

  protected onJoined(): void {
    this.isJoined = true;
    this.#publishMediaState();
    this.every(HEARTBEAT_MS, () => void this.#beat());
    this.#stops.push(
      onPageEnd(() => callRepository.leaveWithPage(this.record.id, this.me.deviceId)),
    );
  }

  protected askForPush(): void {
    // Ignore errors, because the call also rings without a push wherever Halu is open.
    this.after(PUSH_FALLBACK_MS, () => callRepository.sendPush(this.record.id).catch(() => {}));
  }

  /**
   * Reloads the call from the server. While a reload is waiting to start, further calls share it.
   */
  protected refresh(): Promise<void> {
    this.#nextReading ??= this.#reading(async () => {
      this.#nextReading = null;
      if (this.isOver) return;
      const wasJoined = this.isJoined;
      const row = await callRepository.fetchCallRow(this.record.id);
      if (!row) return this.onDropped();
      this.onServerStatus(row.status, row.answeredDeviceId);

      const before = this.roster;
      this.roster = row.roster.filter(({ deviceId }) => deviceId !== this.me.deviceId);
      if (wasJoined && this.roster.length === row.roster.length) this.onDropped();
      if (this.isOver) return;
      this.onRoster(row, before);
      this.emit();
    });
    return this.#nextReading;
  }

  /** @param report Reports the end to the server. Only called if this step ends the call. */
  protected step(next: CallRecord, report: () => Promise<unknown> | undefined): void {
    const before = this.record;
    if (next === before) return;
    this.record = next;
    if (this.isOver) this.#finish(report());
    else if (next.startedAt !== before.startedAt) this.every(1000, () => this.#tick());
    this.emit();
  }

  #finish(reporting: Promise<unknown> | undefined): void {
    for (const stop of this.#stops) stop();
    // Only direct calls send a "bye". In a group, only the server's table decides which devices
    // have left.
    this.engine?.close(this.record.kind === 'direct');
    this.local?.stop();
    this.local = null;
    this.sound.stop();
    void dismissCallNotifications(this.record.id);
    // If the report fails, the server ends the call when the heartbeats stop.
    const logging = logCall(logEntryOf(this.record, serverNow()));
    this.ending = Promise.allSettled([reporting, logging]).finally(this.#letTimersRest);
  }

  #tick(): void {
    this.record = { ...this.record, duration: elapsedSeconds(this.record, Date.now()) };
    this.emit();
  }

  async #beat(): Promise<void> {
    const isCounted = await callRepository
      .heartbeat(this.record.id, this.me.deviceId)
      .catch(() => true);
    // Reload first, because the call's row may have the reason why this device was dropped.
    await this.refresh();
    if (isCounted) this.#publishMediaState();
    else this.onDropped();
  }

  #publishMediaState(): void {
    void this.#publishing(async () => {
      const state = this.local?.state;
      if (!state || !this.isJoined || JSON.stringify(state) === this.#published) return;
      this.#published = '';
      await callRepository.publishMediaState(this.record.id, this.me.deviceId, state);
      this.#published = JSON.stringify(state);
    });
  }

  async #pollLevels(): Promise<void> {
    const levels = await this.engine?.mesh?.audioLevels();
    if (!levels || this.isOver) return;
    const looks = () => JSON.stringify([this.#speaker.key, speakingIn(this.#levels)]);
    const before = looks();
    this.#levels = this.local?.state.micMuted ? { ...levels, local: 0 } : levels;
    this.#speaker = pickActiveSpeaker(this.#levels, this.#speaker, Date.now());
    if (looks() !== before) this.emit();
  }
}
