import type { MessageExt } from './messageExt';

export type MessageType =
  | 'text'
  | 'image'
  | 'video'
  | 'voice'
  | 'document'
  | 'system'
  /** A message that could not be read. Its content says why. */
  | 'unavailable'
  | MessageExt['t'];

/** Longest text, caption or draft. */
export const MAX_TEXT_LENGTH = 5000;

export type MessageStatus = 'sending' | 'sent' | 'delivered' | 'read' | 'failed';

/** Where an attachment is stored and how to decrypt it. Sent inside the encrypted message. */
export interface MessageMedia {
  mediaId: string;
  objectId: string;
  /** Version of the attachment format. Missing for files that were encrypted in one piece. */
  v?: 2;
  chunkSize?: number;
  key: string;
  nonce: string;
  /** Hash of the encrypted file. */
  hash: string;
  mimeType: string;
  size: number;
  fileName?: string;
  width?: number;
  height?: number;
  durationMs?: number;
  waveform?: number[];
  /** Small JPEG in base64. */
  thumb?: string;
}

export interface Reaction {
  userId: string;
  emoji: string;
}

/** One message as this device keeps and shows it. All times are ISO texts. */
export interface MessageRecord {
  id: string;
  conversationId: string;
  senderDeviceId: string;
  senderUserId: string;
  senderName?: string;
  content?: string;
  messageType: MessageType;
  media?: MessageMedia & {
    /** Address of the sender's own, unencrypted copy. */
    localUri?: string;
    /** When a received voice note was first played here. */
    playedAt?: string;
  };
  ext?: MessageExt;
  replyToMessageId: string | null;
  replyPreview: string | null;
  reactions: Reaction[];
  status: MessageStatus;
  /** Sent by this account, from any of its devices. */
  isOwn: boolean;
  createdAt: string;
  expiresAt: string | null;
  /** Deleted on this device only. */
  deletedAt: string | null;
  editedAt: string | null;
  /** Deleted for everyone. */
  revokedAt: string | null;
  forwardCount?: number;
  starred?: true;
  /** The server's explanation why sending has just failed. Not stored. */
  refusal?: string;
}

/** One row of the backend's table of messages. */
export interface ServerMessageRow {
  id: string;
  conversation_id: string;
  sender_device_id: string;
  sender_user_id: string;
  ciphertext: string;
  message_type: 'text' | 'media' | 'reaction' | 'system' | 'control';
  media_id: string | null;
  reply_to_message_id: string | null;
  created_at: string;
  expires_at: string | null;
  deleted_at: string | null;
}

export interface SendOptions {
  /** Id of the new message. */
  id?: string;
  replyTo?: MessageRecord | null;
  /** Id of the uploaded attachment. */
  mediaId?: string | null;
  localUri?: string;
  /**
   * Stored in `sync_state` together with the message. It proves that the message was written, even
   * if the app is killed right afterwards.
   */
  mark?: string;
}
