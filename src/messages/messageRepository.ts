import type { SessionSnapshot } from '@/core/auth/session';
import { generateUUID } from '@/core/backend';
import { KeyedMutex } from '@/core/keyedMutex';
import { LAST_MOMENTS_MS, STALE_SENDING_MS } from '@/core/sendingTimes';
import { serverNow } from '@/core/serverClock';
import { visibleStatus } from '@/core/settings/privacyRules';
import { privacySnapshot } from '@/core/settings/settingsStore';
import type { AccountDatabase } from '@/core/storage/accountDatabase';
import type { MemberMarks } from '@/core/storage/conversationRecord';
import type { MessageRecord, MessageStatus, SendOptions } from '@/core/storage/messageRecord';
import { readMessage } from '@/core/storage/messageRows';
import type { Connection } from '@/platform/storage/database';
import { isInForeground } from '@/platform/system/appState';
import {
  contentFor,
  type HiddenPayload,
  isVisiblePayload,
  payloadFromMessage,
  type VisiblePayload,
} from './format/messageContent';
import { isUnsent } from './format/messageFlags';
import { quoteOf } from './format/messagePreview';
import { type MessagePayload, targetOf } from './format/payload';
import { messageReceiver } from './receiving/messageReceiver';
import { applySetting, receive, storeRows } from './receiving/storeRows';
import { computeStatus } from './rules/deliveryStatus';
import { takeBack } from './sending/deleteRow';
import { isFinalRefusal, postMessage, refusalOf } from './sending/postMessage';
import { databaseOf } from './stored/databaseOf';
import { hideMessageLocally } from './stored/hideMessage';
import {
  confirmSent,
  forgetGoneQuote,
  readSending,
  saveMessage,
  setStatus,
} from './stored/messageTable';
import { saveSyncState } from './stored/syncState';

type OnLocal = (message: MessageRecord) => void;

/** Sends and receives all chat messages of this device. */
export class MessageRepository {
  /** Unsent messages up to this age are sent after a restart without asking the person. */
  patienceMs = STALE_SENDING_MS;
  /** Sends one message at a time per conversation, so that all members get them in order. */
  readonly #sending = new KeyedMutex();

  readonly onReceived = messageReceiver.onReceived.bind(messageReceiver);
  readonly syncLatest = messageReceiver.syncLatest.bind(messageReceiver);
  readonly syncList = messageReceiver.syncList.bind(messageReceiver);
  readonly loadPage = messageReceiver.loadPage.bind(messageReceiver);
  readonly loadNewerPage = messageReceiver.loadNewerPage.bind(messageReceiver);
  readonly syncDeletions = messageReceiver.syncDeletions.bind(messageReceiver);
  readonly readAfterUpdate = messageReceiver.readAfterUpdate.bind(messageReceiver);
  readonly markReceipt = messageReceiver.markReceipt.bind(messageReceiver);
  readonly addNotices = messageReceiver.addNotices.bind(messageReceiver);

  /**
   * Sends a message and returns it with its new status. `onLocal` gets it as soon as it is stored
   * on this device. Changes of other messages throw an error when they cannot be sent.
   */
  async send(
    session: SessionSnapshot,
    conversationId: string,
    payload: MessagePayload,
    options: SendOptions = {},
    onLocal?: OnLocal,
  ): Promise<MessageRecord> {
    const message = newMessage(session, conversationId, payload, options);
    if (!isVisiblePayload(payload)) {
      await this.sendControl(session, conversationId, payload);
      return { ...message, status: 'sent' };
    }
    const database = await databaseOf(session);
    // Not awaited, because the database runs this before the reads in `#deliver`. So nothing is
    // sent before it is stored.
    const saved = database
      .transaction(async (connection) => {
        await saveMessage(connection, message);
        if (options.mark) await saveSyncState(connection, options.mark, message.id);
      })
      .then(() => options.replyTo && forgetGoneQuote(database, message))
      .then(() => onLocal?.(message));
    const delivered = this.#deliver(session, database, message, payload, options.mediaId);
    return (await Promise.all([delivered, saved]))[0];
  }

  /** Sends a failed message again. Returns null for kinds of messages that cannot be sent again. */
  async retry(
    session: SessionSnapshot,
    message: MessageRecord,
    onLocal?: OnLocal,
  ): Promise<MessageRecord | null> {
    const payload = payloadFromMessage(message);
    if (!payload) return null;
    const database = await databaseOf(session);
    await setStatus(database, message.id, 'failed', 'sending');
    const sending = { ...message, status: 'sending' as const };
    onLocal?.(sending);
    return this.#deliver(session, database, sending, payload, message.media?.mediaId);
  }

  /**
   * Resumes sending messages that were being sent when the app ended. Older ones get the status
   * "failed", so that the person can decide. Call this after loading new messages, because the
   * backend may have some of these already.
   */
  async resumeSending(session: SessionSnapshot): Promise<void> {
    const database = await databaseOf(session);
    const since = toIso(serverNow() - this.patienceMs);
    for (const { id, conversationId } of await readSending(database))
      await this.#sending.run(turnOf(session, conversationId), async () => {
        // Messages that this run was sending are finished now, because they were earlier in the
        // queue.
        const message = await readMessage(database, id);
        if (message?.status !== 'sending') return;
        const payload = message.createdAt > since && payloadFromMessage(message);
        if (!payload) await setStatus(database, id, 'sending', 'failed');
        const resumed = payload
          ? await this.#post(session, database, message, payload, message.media?.mediaId)
          : { ...message, status: 'failed' as const };
        messageReceiver.tell(conversationId, [{ kind: 'message', message: resumed }]);
      });
  }

  /**
   * Sends a change of another message, such as a reaction. It takes effect on this and all other
   * devices once the backend has it. Returns the changed message.
   */
  sendControl(
    session: SessionSnapshot,
    conversationId: string,
    payload: HiddenPayload,
  ): Promise<MessageRecord | null> {
    // Waits until earlier messages are sent, because other devices may drop a change that arrives
    // before its message.
    return this.#sending.run(turnOf(session, conversationId), async () => {
      const database = await databaseOf(session);
      const targetId = targetOf(payload);
      const target = targetId ? await readMessage(database, targetId) : null;
      // The message was deleted while the change was waiting. The server would keep the change
      // forever.
      if (targetId && !target) throw new Error('Something went wrong');
      if (target?.revokedAt) return target;
      if (target && isUnsent(target)) throw new Error('Wait until the message is sent.');
      const id = generateUUID();
      // The change expires together with its message.
      const draft = { id, conversationId, payload, expiresAt: () => target?.expiresAt ?? null };
      const row = await postMessage(session, draft);
      const results = await receive(session, database, new Map(), (receiving) =>
        storeRows(receiving, [{ row, payload }]),
      );
      messageReceiver.tell(conversationId, results);
      return targetId ? readMessage(database, targetId) : null;
    });
  }

  /** Null removes the reaction. */
  async react(
    session: SessionSnapshot,
    message: MessageRecord,
    emoji: string | null,
  ): Promise<MessageRecord> {
    const { id: target, conversationId } = message;
    const payload = { t: 'reaction', target, emoji } as const;
    return (await this.sendControl(session, conversationId, payload)) ?? message;
  }

  /** Throws when the change could not be sent. The old timer then stays in force. */
  setDisappearingTimer(
    session: SessionSnapshot,
    conversationId: string,
    seconds: number,
    onLocal?: OnLocal,
  ): Promise<void> {
    return this.#changeSetting(session, conversationId, { t: 'timer', seconds }, onLocal);
  }

  /** Throws when the change could not be sent. The old setting then stays in force. */
  setScreenProtection(
    session: SessionSnapshot,
    conversationId: string,
    on: boolean,
    onLocal?: OnLocal,
  ): Promise<void> {
    return this.#changeSetting(session, conversationId, { t: 'screen', on }, onLocal);
  }

  /** Deletes the message on this device only. */
  async deleteForMe(session: SessionSnapshot, messageId: string): Promise<void> {
    await hideMessageLocally(session, messageId);
  }

  /** The ticks to show on a message. */
  statusFor(message: MessageRecord, members: MemberMarks[], userId: string): MessageStatus {
    return visibleStatus(computeStatus(message, members, userId), privacySnapshot());
  }

  /**
   * Shows the notice only after sending it, because a failed change must not leave a notice in the
   * chat.
   */
  #changeSetting(
    session: SessionSnapshot,
    conversationId: string,
    payload: Extract<VisiblePayload, { t: 'timer' | 'screen' }>,
    onLocal?: OnLocal,
  ): Promise<void> {
    return this.#sending.run(turnOf(session, conversationId), async () => {
      const database = await databaseOf(session);
      const notice = newMessage(session, conversationId, payload, {});
      const draft = { id: notice.id, conversationId, payload, expiresAt: () => null };
      const row = await postMessage(session, draft);
      const status = session.isDemo ? 'read' : 'sent';
      const sent: MessageRecord = { ...notice, status, createdAt: row.created_at };
      await receive(session, database, new Map(), async (receiving) => {
        await saveMessage(receiving.connection, sent);
        await applySetting(receiving, row, payload);
      });
      onLocal?.(sent);
    });
  }

  #deliver(
    session: SessionSnapshot,
    database: AccountDatabase,
    message: MessageRecord,
    payload: VisiblePayload,
    mediaId?: string | null,
  ): Promise<MessageRecord> {
    return this.#sending.run(turnOf(session, message.conversationId), async () => {
      const stored = await readMessage(database, message.id);
      // The message could not be stored, or its chat was cleared. The person gets the text back.
      if (!stored) throw new Error('Something went wrong');
      // The person deleted the message while it was waiting for earlier ones.
      if (stored.deletedAt) return stored;
      return this.#post(session, database, message, payload, mediaId);
    });
  }

  /** Returns the message with its new status. Never throws. */
  async #post(
    session: SessionSnapshot,
    database: AccountDatabase,
    message: MessageRecord,
    payload: VisiblePayload,
    mediaId?: string | null,
  ): Promise<MessageRecord> {
    const { id, conversationId, replyToMessageId } = message;
    let result: MessageRecord = { ...message, status: 'failed' };
    let refusal: string | undefined;
    try {
      // The timer that is set at the time of sending applies to the message.
      const seconds = await readTimer(database, conversationId);
      const expiresAt = () => (seconds ? toIso(serverNow() + seconds * 1000) : null);
      const draft = { id, conversationId, payload, mediaId, replyToMessageId, expiresAt };
      const row = await postMessage(session, draft);
      const status = session.isDemo ? 'read' : 'sent';
      result = { ...message, status, createdAt: row.created_at, expiresAt: row.expires_at };
      await confirmSent(database, id, row, status);
    } catch (error) {
      console.warn('[MessageRepository] send failed:', (error as Error).message);
      refusal = refusalOf(error);
      // Leaving the page or the app aborts the request. The message then stays "sending" and is
      // resumed when the person returns. A page that is being closed still runs for a moment, so
      // wait that long before the status becomes "failed".
      if (!refusal && isInForeground())
        await new Promise((resolve) => setTimeout(resolve, LAST_MOMENTS_MS));
      if (refusal || isFinalRefusal(error) || isInForeground())
        // This also fails on a full device. The message then stays "sending", because it may have
        // been sent and the person must not write it again.
        await setStatus(database, id, 'sending', 'failed').catch(() => {});
    }
    // The message may have been loaded from the backend, although the response was lost.
    const stored = (await readMessage(database, id)) ?? result;
    if (stored.deletedAt && !isUnsent(stored)) await takeBack(id);
    return refusal ? { ...stored, refusal } : stored;
  }
}

export const messageRepository = new MessageRepository();

const turnOf = ({ userId }: SessionSnapshot, conversationId: string) =>
  `${userId} ${conversationId}`;

function newMessage(
  { userId, deviceId }: SessionSnapshot,
  conversationId: string,
  payload: MessagePayload,
  { id = generateUUID(), replyTo, localUri }: SendOptions,
): MessageRecord {
  const { type, content, media, ext } = isVisiblePayload(payload)
    ? contentFor(payload)
    : { type: 'system' as const };
  return {
    id,
    conversationId,
    senderDeviceId: deviceId,
    senderUserId: userId,
    senderName: 'You',
    content,
    messageType: type,
    media: media && { ...media, localUri },
    ext,
    replyToMessageId: replyTo?.id ?? null,
    replyPreview: replyTo ? quoteOf(replyTo) : null,
    reactions: [],
    status: 'sending',
    isOwn: true,
    createdAt: toIso(serverNow()),
    // The time until a message expires starts when it is sent.
    expiresAt: null,
    deletedAt: null,
    editedAt: null,
    revokedAt: null,
    forwardCount: 'fwd' in payload ? payload.fwd : undefined,
  };
}

async function readTimer(connection: Connection, conversationId: string): Promise<number> {
  const settings = await connection.first<{ seconds: number }>(
    'SELECT timer_seconds AS seconds FROM conversation_settings WHERE conversation_id = ?',
    [conversationId],
  );
  return settings?.seconds ?? 0;
}

const toIso = (time: number): string => new Date(time).toISOString();
