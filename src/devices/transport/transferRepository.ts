import { callProcedure, ROW_EXISTS, supabase } from '@/core/backend';
import { serverNow } from '@/core/serverClock';
import { toMillis } from '@/messages/format/times';

/** A link or a transfer, as both of its devices see it. */
export interface TransferRequest {
  status: 'pending' | 'approved' | 'completed' | 'cancelled';
  /** Null until the request is approved. */
  senderPublicKey: string | null;
  /** Null until all chunks are uploaded. */
  totalChunks: number | null;
  /** Until the approval, the request expires together with its code. */
  hasExpired: boolean;
}

export const CANCELLED_THERE = 'The transfer was cancelled on the other device.';

const CHUNKS_AT_ONCE = 8;

export async function readRequest(id: string): Promise<TransferRequest | null> {
  const { data: row } = await supabase
    .from('device_link_requests')
    .select('status, sender_public_key, total_chunks, uploaded_at, data_expires_at')
    .eq('id', id)
    .maybeSingle()
    .throwOnError();
  if (!row) return null;
  return {
    status: row.status,
    senderPublicKey: row.sender_public_key,
    totalChunks: row.uploaded_at ? row.total_chunks : null,
    hasExpired: !(toMillis(row.data_expires_at) > serverNow()),
  };
}

export async function readChunks(requestId: string, from: number) {
  const { data } = await supabase
    .from('device_transfer_chunks')
    .select('idx, ciphertext')
    .eq('request_id', requestId)
    .gte('idx', from)
    .order('idx')
    .limit(CHUNKS_AT_ONCE)
    .throwOnError();
  return data;
}

export async function insertChunk(requestId: string, idx: number, ciphertext: string) {
  const { error } = await supabase
    .from('device_transfer_chunks')
    .insert({ request_id: requestId, idx, ciphertext });
  // The chunk is already stored if the response to an earlier try was lost.
  if (error && error.code !== ROW_EXISTS) throw Object.assign(new Error(error.message), error);
}

export async function cancelTransfer(requestId: string): Promise<void> {
  await callProcedure('cancel_transfer', { p_id: requestId });
}
