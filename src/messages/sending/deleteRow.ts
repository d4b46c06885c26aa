import { supabase } from '@/core/backend';

/** Deletes a message for everyone. */
export async function deleteRow(id: string): Promise<void> {
  await supabase.rpc('delete_message', { p_message_id: id }).throwOnError();
}

/**
 * Deletes an own message for everyone that has reached the backend, although it was deleted here
 * before it was known to be sent. Never throws.
 */
export const takeBack = (id: string): Promise<void> =>
  deleteRow(id).catch((error) =>
    console.warn('[MessageRepository] could not delete a message for everyone:', error.message),
  );
