import type { SessionSnapshot } from '@/core/auth/session';
import type { ConversationMember } from '@/core/storage/conversationRecord';
import type {
  MessageRecord,
  MessageStatus,
  SendOptions,
  ServerMessageRow,
} from '@/core/storage/messageRecord';
import type { MessagePayload } from './payload';

/** Names of the people in a conversation, by user id. */
export type MemberNames = ReadonlyMap<string, string>;

/** What became of one row of the backend. */
export type ApplyResult =
  | { kind: 'message'; message: MessageRecord }
  /** Reactions, votes, answers or the state of a payment have changed. */
  | { kind: 'reaction'; target: MessageRecord }
  | { kind: 'edited'; target: MessageRecord }
  /** Without a tombstone the message just disappears. */
  | { kind: 'deleted'; id: string; tombstone?: MessageRecord }
  | { kind: 'ignored' };

export interface MessagePage {
  /** Oldest first. */
  messages: MessageRecord[];
  /** Also true for an empty page that could not be loaded. */
  hasMore: boolean;
}

type OnLocal = (message: MessageRecord) => void;
type ReceivedListener = (conversationId: string, results: ApplyResult[]) => void;

export interface MessageRepository {
  /** Never fails for what is shown in the chat: the message then has the status "failed". */
  send(
    session: SessionSnapshot,
    conversationId: string,
    payload: MessagePayload,
    options?: SendOptions,
    onLocal?: OnLocal,
  ): Promise<MessageRecord>;
  retry(
    session: SessionSnapshot,
    message: MessageRecord,
    onLocal?: OnLocal,
  ): Promise<MessageRecord | null>;
  react(
    session: SessionSnapshot,
    message: MessageRecord,
    emoji: string | null,
  ): Promise<MessageRecord>;
  /** Gives the timer that is in force afterwards: the old one when the others could not be told. */
  setDisappearingTimer(
    session: SessionSnapshot,
    conversationId: string,
    seconds: number,
    onLocal?: OnLocal,
  ): Promise<number>;
  setScreenProtection(
    session: SessionSnapshot,
    conversationId: string,
    on: boolean,
    onLocal?: OnLocal,
  ): Promise<void>;
  deleteForMe(session: SessionSnapshot, messageId: string): Promise<void>;

  /**
   * Everything that is received or changed from outside is told here, by whichever way it came. So
   * stores draw from this alone, and pushed events only make them call `syncLatest` or
   * `syncDeletions`. Gives the function that ends it.
   */
  onReceived(listener: ReceivedListener): () => void;
  /** The newest messages, or those before a time. */
  loadPage(
    session: SessionSnapshot,
    conversationId: string,
    names: MemberNames,
    before?: string,
  ): Promise<MessagePage>;
  /**
   * Reads all that the conversation has got since the last time, in order, and sends the receipt
   * "delivered". Calls that come together share one request. Fails when the backend cannot be
   * reached. With `updatedAt` of the conversation, nothing is asked when nothing can be new.
   */
  syncLatest(
    session: SessionSnapshot,
    conversationId: string,
    names: MemberNames,
    updatedAt?: string,
  ): Promise<number>;
  fetchOne(session: SessionSnapshot, messageId: string, names: MemberNames): Promise<ApplyResult>;
  applyRows(
    session: SessionSnapshot,
    rows: ServerMessageRow[],
    names: MemberNames,
  ): Promise<ApplyResult[]>;
  /** Never fails. The account's other devices mark the conversation as read, too. */
  markReceipt(conversationId: string, kind: 'delivered' | 'read'): Promise<void>;
  /** The ticks to show on a message. */
  statusFor(message: MessageRecord, members: ConversationMember[], userId: string): MessageStatus;
}

// The implementation follows within the hour; these are the calls that others build on.
export declare const messageRepository: MessageRepository;
