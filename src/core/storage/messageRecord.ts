import type { MessageExt } from './messageExt';

export type MessageType =
  | 'text'
  | 'image'
  | 'video'
  | 'voice'
  | 'document'
  | 'system'
  /** Could not be read; its content says why. */
  | 'unavailable'
  | MessageExt['t'];

/** Of a text, a caption and a draft. */
export const MAX_TEXT_LENGTH = 5000;

export type MessageStatus = 'sending' | 'sent' | 'delivered' | 'read' | 'failed';

/** Where an attachment lies and how to decrypt it. Travels inside the message. */
export interface MessageMedia {
  mediaId: string;
  objectId: string;
  /** Version of the attachment format; absent for files that were encrypted in one piece. */
  v?: 2;
  chunkSize?: number;
  key: string;
  nonce: string;
  /** Of the encrypted file. */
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
    /** The sender's own, readable copy. */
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
  /** The server's sentence for why it has just failed. Not stored. */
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
  /** Of the new message. */
  id?: string;
  replyTo?: MessageRecord | null;
  /** Of an attachment that has been uploaded. */
  mediaId?: string | null;
  localUri?: string;
  /** Noted in `sync_state` together with the message: it was written, wherever the app ends. */
  mark?: string;
}
