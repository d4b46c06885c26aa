import { onServer } from '../../test/sharedDatabase.ts';

/**
 * Adds the messages "Line 1", "Line 2" and so on, with different lengths and without events. The
 * authors take turns after four messages. Returns a function that returns the id of a line.
 */
export async function fillChannel(channelId: string, authorIds: string[], count: number) {
  const rows = await onServer((query) =>
    query<{ id: string }>(
      `with written as (
         insert into public.space_messages (channel_id, space_id, author_id, kind, content, created_at)
         select id, space_id, ($2::uuid[])[1 + n / 4 % cardinality($2::uuid[])], 'default',
           'Line ' || n || repeat(' word', n % 5 * 9), now() - ($3 - n) * interval '1 second'
         from public.space_channels, generate_series(1, $3::integer) n where id = $1
         returning id, created_at
       ), bumped as (
         update public.space_channels
         set last_message_id = (select id from written order by created_at desc limit 1) where id = $1
       )
       select id from written order by created_at`,
      [channelId, authorIds, count],
    ),
  );
  return (line: number): string => rows[line - 1]?.id ?? '';
}
