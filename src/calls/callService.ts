import { currentSession, requireSession, type SessionSnapshot } from '@/core/auth/session';
import { onSignOut } from '@/core/auth/signOutSteps';
import { generateUUID } from '@/core/backend';
import { serverNow } from '@/core/serverClock';
import { userChannel } from '@/core/userChannel';
import { tx } from '@/i18n/phrases';
import { t } from '@/i18n/translate';
import { useCallHold } from '@/platform/media/callHold';
import { onForegroundChange } from '@/platform/system/appState';
import {
  callIdFromPushData,
  callNotificationAction,
  dismissCallNotifications,
  onCallPushed,
} from './callNotifications';
import { type CallInvite, callRepository, mapInvite } from './callRepository';
import { useCallStore } from './callStore';
import { prefetchIceServers } from './connection/iceConfig';
import { LocalMedia } from './connection/localMedia';
import { isLogged, logCall, syncCallHistory } from './history/callHistory';
import { DirectCall } from './ongoing/directCall';
import { GroupCall } from './ongoing/groupCall';
import type { OngoingCall } from './ongoing/ongoingCall';
import { type CallRecord, type CallType, isInCall, logEntryOf } from './rules/callRecord';
import type { ServerStatus } from './rules/directTransition';

export interface CallRequest {
  conversationId: string;
  peerId: string;
  peerName: string;
  callType: CallType;
}

export interface GroupCallRequest {
  conversationId: string;
  groupName: string;
  callType: CallType;
}

/** How long a finished call stays in the store, so that screens can show how it ended. */
const CLEAR_MS = 1500;

/** Places and receives the calls of the account, one at a time. */
class CallService {
  #call: OngoingCall | null = null;
  /** Set while the microphone opens and the server creates a call. */
  #starting: object | null = null;
  /** Ids of calls that must not ring again. */
  readonly #handled = new Set<string>();
  #stopListening: (() => void)[] = [];

  get current(): OngoingCall | null {
    return this.#call?.isOver ? null : this.#call;
  }

  /** Has to be called before the person's topic is joined. */
  start(): void {
    const catchUp = () => void this.#catchUp();
    for (const stop of this.#stopListening) stop();
    this.#stopListening = [
      userChannel.on('call.invite', (payload) => this.#onInvite(mapInvite(payload))),
      userChannel.on('call.status', ({ call_id, status, answered_device_id }) => {
        if (this.current?.record.id !== call_id) return;
        this.current?.onServerStatus(status as ServerStatus, answered_device_id as string | null);
      }),
      userChannel.onJoin(catchUp),
      onForegroundChange((inForeground) => inForeground && catchUp()),
      // The invite is lost if the connection broke in the background and isn't back yet.
      onCallPushed(catchUp),
    ];
  }

  /** Ends the current call, and waits until its end is reported and logged. */
  async stop(): Promise<void> {
    const call = this.#call;
    for (const stop of this.#stopListening.splice(0)) stop();
    call?.hangUp();
    this.#starting = null;
    this.#handled.clear();
    this.#call = null;
    this.#emit();
    await call?.ending;
  }

  /** Returns the id of the new call. */
  async startCall(request: CallRequest): Promise<string> {
    const me = this.#requireIdle();
    const place = (id: string) =>
      this.#begin(DirectCall, me, {
        ...request,
        id,
        kind: 'direct',
        isInitiator: true,
        status: 'calling',
      });
    if (me.isDemo) {
      const id = generateUUID();
      place(id).pretend();
      return id;
    }
    return this.#prepare(
      request.callType,
      () => callRepository.start('direct', request.conversationId, request.callType, me.deviceId),
      (id, local) => place(id).place(local),
    );
  }

  async startGroupCall(request: GroupCallRequest): Promise<string> {
    const me = this.#requireIdle();
    if (me.isDemo) throw new Error('Group calls need a Halu account.');
    return this.#prepare(
      request.callType,
      () => callRepository.start('group', request.conversationId, request.callType, me.deviceId),
      (id, local) => this.#begin(GroupCall, me, entering(request, id, true)).start(local),
    );
  }

  /** Doesn't throw if the server refuses. Instead, the call ends and shows the error. */
  async joinGroupCall({ callId, ...request }: GroupCallRequest & { callId: string }) {
    if (this.current?.record.id === callId) return void this.acceptCall();
    const me = this.#requireIdle();
    await this.#prepare(
      request.callType,
      async () => callId,
      (id, local) => void this.#begin(GroupCall, me, entering(request, id, false)).enter(local),
    );
  }

  async acceptCall(): Promise<void> {
    await this.current?.accept();
  }

  rejectCall(): void {
    this.current?.decline();
  }

  endCall(): void {
    this.current?.hangUp();
  }

  /** Handles a tap on a call's notification or on one of its buttons. */
  async handleNotificationResponse(actionId: string, data: unknown): Promise<void> {
    const callId = callIdFromPushData(data);
    if (!callId) return;
    const action = callNotificationAction(actionId);
    const isCurrent = () => this.current?.record.id === callId;
    void dismissCallNotifications(callId);

    if (action === 'decline' && isCurrent()) return this.rejectCall();
    if (!isCurrent()) {
      const wasHandled = this.#handled.has(callId);
      // Mark the call before the request below, otherwise `#catchUp` could make it ring.
      if (action === 'decline') this.#handled.add(callId);
      const row = await callRepository.fetchCallRow(callId);
      if (wasHandled || row?.status !== (row?.isGroup ? 'active' : 'ringing')) return;
      if (action === 'decline') return this.#turnDown(row, 'declined');
      this.#onInvite(row);
    }
    if (action === 'answer' && isCurrent()) void this.acceptCall();
  }

  get #isBusy(): boolean {
    return this.#starting !== null || this.current !== null;
  }

  #requireIdle(): SessionSnapshot {
    if (this.#isBusy) throw new Error('You are already in a call');
    return requireSession();
  }

  /**
   * Opens the microphone before creating the call, so that nobody's phone rings if the microphone
   * is refused.
   */
  async #prepare(
    callType: CallType,
    create: () => Promise<string>,
    begin: (callId: string, local: LocalMedia) => void,
  ): Promise<string> {
    const starting = {};
    this.#starting = starting;
    this.#emit();
    prefetchIceServers();
    let local: LocalMedia | undefined;
    try {
      local = await LocalMedia.start(callType === 'video');
      const callId = this.#starting === starting ? await create() : '';
      if (this.#starting !== starting) throw new Error('Not signed in');
      begin(callId, local);
      return callId;
    } catch (error) {
      local?.stop();
      throw error;
    } finally {
      if (this.#starting === starting) this.#starting = null;
      this.#emit();
    }
  }

  #begin<Call extends OngoingCall>(
    Kind: new (record: CallRecord, me: SessionSnapshot, onChange: () => void) => Call,
    me: SessionSnapshot,
    record: Omit<CallRecord, 'duration'>,
  ): Call {
    const call: Call = new Kind({ ...record, duration: 0 }, me, () => this.#onChange(call));
    this.#call = call;
    this.#handled.add(record.id);
    this.#emit();
    return call;
  }

  #onChange(call: OngoingCall): void {
    if (call !== this.#call) return;
    this.#emit();
    if (!call.isOver) return;
    setTimeout(() => {
      if (call !== this.#call) return;
      this.#call = null;
      this.#emit();
    }, CLEAR_MS);
  }

  #emit(): void {
    const call = this.#call?.view() ?? null;
    const microphone = call !== null && isInCall(call.status);
    const camera = microphone && call.local.cameraOn;
    useCallHold.setState({ speaker: this.#isBusy, microphone, camera });
    useCallStore.setState({ call });
  }

  #onInvite(invite: CallInvite): void {
    const me = currentSession();
    const isListening = this.#stopListening.length > 0;
    if (!me || !isListening || invite.callerId === me.userId || this.#handled.has(invite.callId))
      return;
    if (this.#isBusy) {
      // A group call needs no answer from this member, who can join later.
      if (!invite.isGroup) this.#turnDown(invite, 'busy').catch(() => {});
      return;
    }
    this.#begin<OngoingCall>(invite.isGroup ? GroupCall : DirectCall, me, ringing(invite)).ring();
  }

  /**
   * Logs a call that never rings here. For a direct call, also reports the reason to the server.
   */
  async #turnDown(invite: CallInvite, endReason: 'busy' | 'declined'): Promise<void> {
    const { callId, isGroup } = invite;
    this.#handled.add(callId);
    void dismissCallNotifications(callId);
    void logCall(logEntryOf({ ...ringing(invite), endReason }, serverNow()));
    if (!isGroup)
      await callRepository.reportEnd(callId, endReason === 'busy' ? 'busy' : 'rejected');
  }

  /**
   * Loads the calls that this device has missed while it was offline or in the background. After a
   * failure, the next reconnect or return to the app retries.
   */
  async #catchUp(): Promise<void> {
    const me = currentSession();
    if (!me) return;
    const checkPendingInvite = async () => {
      const invite = await callRepository.findRinging();
      // A group call that was declined here keeps ringing for the others. After a restart of the
      // app, only the history shows that it was declined.
      if (!invite || (await isLogged(invite.callId))) return;
      if (currentSession()?.userId === me.userId) this.#onInvite(invite);
    };
    await Promise.allSettled([
      checkPendingInvite(),
      syncCallHistory(me.userId, (callId) => this.#call?.record.id === callId),
    ]);
  }
}

export const callService = new CallService();

// Registered here instead of in `start`, which is never called for the demo account. It has calls,
// too.
onSignOut(() => callService.stop());

const entering = (request: GroupCallRequest, id: string, isInitiator: boolean): CallRecord => ({
  id,
  kind: 'group',
  conversationId: request.conversationId,
  peerId: request.conversationId,
  peerName: request.groupName,
  callType: request.callType,
  isInitiator,
  status: 'connecting',
  duration: 0,
});

function ringing(invite: CallInvite): CallRecord {
  const { callId, conversationId, callType, callerName } = invite;
  if (invite.isGroup) {
    const groupName = invite.groupName ?? t('groupCall.joinTitle');
    const inviterName = callerName ?? t('common.someone');
    return { ...entering({ ...invite, groupName }, callId, false), status: 'ringing', inviterName };
  }
  return {
    id: callId,
    kind: 'direct',
    conversationId,
    peerId: invite.callerId,
    peerName: callerName ?? tx('Unknown caller'),
    peerDeviceId: invite.callerDeviceId,
    callType,
    isInitiator: false,
    status: 'ringing',
    duration: 0,
  };
}
