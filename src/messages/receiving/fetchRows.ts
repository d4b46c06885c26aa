import { supabase } from '@/core/backend';
import type { ServerMessageRow } from '@/core/storage/messageRecord';

export type Deletion = Pick<ServerMessageRow, 'id' | 'conversation_id' | 'sender_user_id'> & {
  deleted_at: string;
};

export const PAGE_SIZE = 50;
export const DELETIONS_AT_ONCE = 200;

const MESSAGE_COLUMNS =
  'id, conversation_id, sender_device_id, sender_user_id, ciphertext, message_type, media_id, reply_to_message_id, created_at, expires_at, deleted_at';

/** The last page of a conversation before a time, with the oldest message first. */
export async function fetchRowsBefore(
  conversationId: string,
  since: string,
): Promise<ServerMessageRow[]> {
  const { data } = await selectRows()
    .eq('conversation_id', conversationId)
    .limit(PAGE_SIZE)
    .lt('created_at', since)
    .order('created_at', { ascending: false })
    .throwOnError();
  return data.reverse();
}

/** The first page of a conversation between two times, with the oldest message first. */
export async function fetchRowsAfter(
  conversationId: string,
  after: string,
  before: string,
): Promise<ServerMessageRow[]> {
  const { data } = await selectRows()
    .eq('conversation_id', conversationId)
    .limit(PAGE_SIZE)
    .gt('created_at', after)
    .lt('created_at', before)
    .order('created_at')
    .throwOnError();
  return data;
}

/** Returns the rows with the oldest first. */
export async function fetchRowsById(ids: string[]): Promise<ServerMessageRow[]> {
  return (await selectRows().in('id', ids).order('created_at').throwOnError()).data;
}

/** Messages in all conversations that were deleted for everyone after a time. */
export async function fetchDeletions(after: string | null): Promise<Deletion[]> {
  const deleted = supabase
    .from('messages')
    .select('id, conversation_id, sender_user_id, deleted_at')
    .not('deleted_at', 'is', null);
  const { data } = await (after ? deleted.gt('deleted_at', after) : deleted)
    .order('deleted_at')
    .limit(DELETIONS_AT_ONCE)
    .throwOnError();
  return data;
}

/** All deletions that the backend still has. */
export async function fetchAllDeletions(): Promise<Deletion[]> {
  const all: Deletion[] = [];
  for (;;) {
    const page = await fetchDeletions(all.at(-1)?.deleted_at ?? null);
    all.push(...page);
    if (page.length < DELETIONS_AT_ONCE) return all;
  }
}

const selectRows = () => supabase.from('messages').select(MESSAGE_COLUMNS);
