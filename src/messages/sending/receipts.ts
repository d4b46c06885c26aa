import { supabase } from '@/core/backend';
import { receiptKindToSend } from '@/core/settings/privacyRules';
import { privacySnapshot } from '@/core/settings/settingsStore';
import type { Connection } from '@/platform/storage/database';

export type ReceiptKind = 'delivered' | 'read';

/**
 * Notes that the backend is to be told; it stays noted until that has succeeded. `until` is the
 * latest message that it is about: after another one, "read" would no longer be true.
 */
export async function oweReceipt(
  connection: Connection,
  conversationId: string,
  kind: ReceiptKind,
  until: string,
): Promise<void> {
  const owed = `${kind} ${until}`;
  await connection.run('REPLACE INTO sync_state VALUES (?, ?)', [keyOf(conversationId), owed]);
}

export async function sendOwedReceipt(
  connection: Connection,
  conversationId: string,
): Promise<void> {
  const key = keyOf(conversationId);
  const row = await connection.first<{ owed: string }>(
    'SELECT value AS owed FROM sync_state WHERE key = ?',
    [key],
  );
  if (!row) return;
  const kind = row.owed.startsWith('read') ? 'read' : 'delivered';
  await supabase
    .rpc('mark_conversation_receipt', {
      p_conversation_id: conversationId,
      p_kind: receiptKindToSend(kind, privacySnapshot()),
    })
    .throwOnError();
  await connection.run('DELETE FROM sync_state WHERE key = ? AND value = ?', [key, row.owed]);
}

const keyOf = (conversationId: string): string => `receipt:${conversationId}`;
