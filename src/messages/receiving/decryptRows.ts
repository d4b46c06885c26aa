import type { SessionSnapshot } from '@/core/auth/session';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import {
  ControlMessageHandled,
  DecryptionError,
  DuplicateMessageError,
  isSessionBroken,
  NotAddressedToDeviceError,
} from '@/core/crypto/decryptionErrors';
import { keyDirectory } from '@/core/crypto/keyDirectory';
import type { DeviceKey } from '@/core/storage/deviceKey';
import type { ServerMessageRow } from '@/core/storage/messageRecord';
import type { Connection } from '@/platform/storage/database';
import { decryptFailureText } from '../format/decryptFailureText';
import { parsePayload, serverTypeFor } from '../format/payload';
import { isHidden, type ReceivedRow } from './storeRows';

/**
 * Decrypts the rows that are new to this device. An unreadable message is returned with its
 * failure. Throws only when a retry can help, and then the rows have to be decrypted again.
 */
export async function decryptRows(
  connection: Connection,
  session: SessionSnapshot,
  rows: ServerMessageRow[],
): Promise<ReceivedRow[]> {
  const known = await readKnown(connection, rows);
  const isNew = (row: ServerMessageRow) => !row.deleted_at && known.get(row.id) !== 'read';
  const keys = await keyDirectory.getKeys(rows.filter(isNew).map((row) => row.sender_device_id));
  const received: ReceivedRow[] = [];
  // One after another, because the keys of later messages depend on the earlier ones.
  for (const row of rows) {
    if (!isNew(row)) {
      received.push({ row });
      continue;
    }
    // Repairing a session sends a reply. It would reveal to a stranger who has written nothing that
    // this device is online.
    const isQuiet = known.has(row.id) || isHidden(row);
    const result = await read(session, row, keys, isQuiet);
    const mends = result.isLost && isHidden(row) && (await hasWritten(connection, row));
    received.push(mends ? await read(session, row, keys, false) : result);
  }
  return received;
}

async function read(
  { userId, deviceId }: SessionSnapshot,
  row: ServerMessageRow,
  keys: Map<string, DeviceKey>,
  retry: boolean,
): Promise<ReceivedRow> {
  const { id: messageId, conversation_id: conversationId, sender_device_id: senderDeviceId } = row;
  const sender = keys.get(senderDeviceId);
  try {
    if (sender?.userId !== row.sender_user_id) throw new DecryptionError('Unknown sender device');
    const context = { conversationId, messageId, senderDeviceId };
    const text = await cryptoManager.decryptMessage(
      userId,
      deviceId,
      row.ciphertext,
      context,
      sender.publicKey,
      { retry },
    );
    const payload = parsePayload(text);
    if (!payload) return { row, failure: decryptFailureText(null), newerPayload: text };
    // The server used the row's type to check whether the sender may write, so the payload must
    // match it.
    if (serverTypeFor(payload) !== row.message_type)
      throw new DecryptionError('Unreadable payload');
    return { row, payload };
  } catch (error) {
    if (error instanceof ControlMessageHandled) return { row };
    if (error instanceof DecryptionError || error instanceof NotAddressedToDeviceError)
      return {
        row,
        failure: decryptFailureText(error),
        isLost: isSessionBroken(error) || error instanceof DuplicateMessageError,
        isForOthers: error instanceof NotAddressedToDeviceError,
      };
    throw error;
  }
}

/** Whether the sender of the row has a message in its chat that is shown. */
async function hasWritten(connection: Connection, row: ServerMessageRow): Promise<boolean> {
  const message = await connection.first(
    'SELECT 1 FROM messages WHERE conversation_id = ? AND sender_user_id = ? LIMIT 1',
    [row.conversation_id, row.sender_user_id],
  );
  return message !== null;
}

/**
 * The messages that are stored here. Leaves out own messages without confirmation, so that they are
 * decrypted again.
 */
async function readKnown(
  connection: Connection,
  rows: ServerMessageRow[],
): Promise<Map<string, 'read' | 'unreadable'>> {
  const stored = await connection.all<{ id: string; isUnreadable: number }>(
    `SELECT id, message_type = 'unavailable' AND deleted_at IS NULL AS isUnreadable
    FROM messages
    WHERE id IN (SELECT value FROM json_each(?)) AND status NOT IN ('sending', 'failed')`,
    [JSON.stringify(rows.map(({ id }) => id))],
  );
  return new Map(
    stored.map(({ id, isUnreadable }) => [id, isUnreadable ? 'unreadable' : 'read'] as const),
  );
}
