import { callProcedure } from '@/core/backend';
import { coalesced } from '@/core/coalesced';
import { receiptKindToSend } from '@/core/settings/privacyRules';
import { privacySnapshot } from '@/core/settings/settingsStore';
import type { Connection } from '@/platform/storage/database';
import { owe, readOwed, settle } from './owed';

export type ReceiptKind = 'delivered' | 'read';

/**
 * @param times up to which messages were received or read, by conversation. The backend may have
 * newer ones.
 */
export async function oweReceipts(
  connection: Connection,
  kind: ReceiptKind,
  times: Record<string, string>,
): Promise<void> {
  await connection.run(
    `DELETE FROM owed
    WHERE kind = ? AND subject < (SELECT value FROM json_each(?) WHERE key = conversation_id)`,
    [kind, JSON.stringify(times)],
  );
  await owe(
    connection,
    Object.entries(times).map(([conversationId, subject]) => ({
      kind,
      conversationId,
      subject,
      userId: '',
    })),
  );
}

/** By account. Joins simultaneous calls, because all of them would send the same receipts. */
const sendings = new WeakMap<Connection, () => Promise<void>>();

export function sendOwedReceipts(connection: Connection): Promise<void> {
  const send = sendings.get(connection) ?? coalesced(() => sendAll(connection));
  sendings.set(connection, send);
  return send();
}

/** Sends the receipts of all chats in one request. */
async function sendAll(connection: Connection): Promise<void> {
  const owed = await readOwed(connection, 'delivered', 'read');
  if (owed.length === 0) return;
  const p_receipts = owed.map(({ kind, conversationId, subject }) => ({
    conversation_id: conversationId,
    kind: receiptKindToSend(kind === 'read' ? kind : 'delivered', privacySnapshot()),
    until: subject,
  }));
  await callProcedure('mark_conversation_receipts', { p_receipts });
  await settle(connection, owed);
}
