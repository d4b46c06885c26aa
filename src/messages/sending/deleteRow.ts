import { supabase } from '@/core/backend';

/** For everyone. */
export async function deleteRow(id: string): Promise<void> {
  await supabase.rpc('delete_message', { p_message_id: id }).throwOnError();
}

/**
 * An own message that was deleted before it was known to be sent, and has reached the backend all the
 * same. Never fails.
 */
export const takeBack = (id: string): Promise<void> =>
  deleteRow(id).catch((error) =>
    console.warn('[MessageRepository] message not taken back:', error.message),
  );
