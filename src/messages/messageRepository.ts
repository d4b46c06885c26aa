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

/** The one way by which chat messages leave this device and reach it. */
export class MessageRepository {
  /** For how long a message is sent without asking the person again. */
  patienceMs = STALE_SENDING_MS;
  /** By conversation: what was written first comes first for everybody. */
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
   * Sends what is shown in the chat, and gives it with the status "sent" or "failed"; `onLocal` gets
   * it before. Changes of other messages fail instead.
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
    // Not waited for: the database keeps the order, so nothing leaves before this is stored.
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

  /** Sends a failed message again; null when it is of a kind that cannot be. */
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
   * Goes on with what the app was sending when it ended. What is older waits for the person, as
   * "failed". To be called when this device has read what the backend has.
   */
  async resumeSending(session: SessionSnapshot): Promise<void> {
    const database = await databaseOf(session);
    const since = toIso(serverNow() - this.patienceMs);
    for (const { id, conversationId } of await readSending(database))
      await this.#sending.run(turnOf(session, conversationId), async () => {
        // Those of this run have had their turn before, however long it took.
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
   * Sends a change of another message, which takes effect when the backend has it, here as on all
   * devices. Gives that message as it is then.
   */
  sendControl(
    session: SessionSnapshot,
    conversationId: string,
    payload: HiddenPayload,
  ): Promise<MessageRecord | null> {
    // The others drop what comes before its message, which may be on its way.
    return this.#sending.run(turnOf(session, conversationId), async () => {
      const database = await databaseOf(session);
      const targetId = targetOf(payload);
      const target = targetId ? await readMessage(database, targetId) : null;
      // Its message went while the change waited. The server would keep the change for good.
      if (targetId && !target) throw new Error('Something went wrong');
      if (target?.revokedAt) return target;
      if (target && isUnsent(target)) throw new Error('Wait until the message is sent.');
      const id = generateUUID();
      // A change is needed for as long as what it changes.
      const draft = { id, conversationId, payload, expiresAt: () => target?.expiresAt ?? null };
      const row = await postMessage(session, draft);
      const results = await receive(session, database, new Map(), (receiving) =>
        storeRows(receiving, [{ row, payload }]),
      );
      messageReceiver.tell(conversationId, results);
      return targetId ? readMessage(database, targetId) : null;
    });
  }

  /** Null takes the reaction back. */
  async react(
    session: SessionSnapshot,
    message: MessageRecord,
    emoji: string | null,
  ): Promise<MessageRecord> {
    const { id: target, conversationId } = message;
    const payload = { t: 'reaction', target, emoji } as const;
    return (await this.sendControl(session, conversationId, payload)) ?? message;
  }

  /** Fails when the others could not be told: then the old timer stays in force. */
  setDisappearingTimer(
    session: SessionSnapshot,
    conversationId: string,
    seconds: number,
    onLocal?: OnLocal,
  ): Promise<void> {
    return this.#changeSetting(session, conversationId, { t: 'timer', seconds }, onLocal);
  }

  /** Fails when the others could not be told: then nothing changes. */
  setScreenProtection(
    session: SessionSnapshot,
    conversationId: string,
    on: boolean,
    onLocal?: OnLocal,
  ): Promise<void> {
    return this.#changeSetting(session, conversationId, { t: 'screen', on }, onLocal);
  }

  /** On this device only. */
  async deleteForMe(session: SessionSnapshot, messageId: string): Promise<void> {
    await hideMessageLocally(session, messageId);
  }

  /** The ticks to show on a message. */
  statusFor(message: MessageRecord, members: MemberMarks[], userId: string): MessageStatus {
    return visibleStatus(computeStatus(message, members, userId), privacySnapshot());
  }

  /** A notice of something that has not happened must not stand in the chat: it comes afterwards. */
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
      // It could not be stored, or its chat was cleared: the person gets the text back.
      if (!stored) throw new Error('Something went wrong');
      // While it waited for those before it, the person has thought better of it.
      if (stored.deletedAt) return stored;
      return this.#post(session, database, message, payload, mediaId);
    });
  }

  /** Gives the message as it is then; never fails. */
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
      // A message stays as long as the timer says that is in force when it is sent.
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
      // Who leaves the page or the app cuts this off. It goes on when they are back.
      if (!refusal && isInForeground())
        await new Promise((resolve) => setTimeout(resolve, LAST_MOMENTS_MS));
      if (refusal || isFinalRefusal(error) || isInForeground())
        // On a full device, too: it may have been sent, and must not be written again.
        await setStatus(database, id, 'sending', 'failed').catch(() => {});
    }
    // It may have been read back meanwhile, although the answer was lost.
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
    // Nothing disappears before it was sent.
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
