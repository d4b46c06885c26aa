import { Database, type Query } from '../dev-backend/database.ts';
import { askService } from './askService.ts';

/** Runs `work` with all rights on the database of the backend that devices and browsers share. */
export async function onServer<Result>(work: (query: Query) => Promise<Result>): Promise<Result> {
  const database = new Database((await askService('backend')).databaseUrl);
  try {
    return await database.asOwner(work);
  } finally {
    await database.close();
  }
}

/** Sets how much of a limit, such as 'deliveries', the person has left. All of it if missing. */
export const setAllowance = (userId: string, kind: string, left = 1e12) =>
  onServer((query) =>
    query(
      `insert into public.allowances
       select $1, kind, now() + refilled_in * (1 - least($3::float8 / amount, 1))
       from public.limits where kind = $2
       on conflict (user_id, kind) do update set whole_at = excluded.whole_at`,
      [userId, kind, left],
    ),
  );

/** Creates empty direct chats with new people, named "Somebody 1" and so on. Nobody is notified. */
export const makeChats = (userId: string, count: number) =>
  onServer(async (query) => {
    const others = await query<{ id: string }>(
      `insert into auth.users (raw_user_meta_data)
       select jsonb_build_object('display_name', 'Somebody ' || n) from generate_series(1, $1) n
       returning id`,
      [count],
    );
    await query(
      `with chats as (
         insert into public.conversations (conversation_type, direct_pair)
         select 'direct', array[least($1, id), greatest($1, id)] from unnest($2::uuid[]) id
         returning id, direct_pair
       )
       select public.add_members(id, direct_pair) from chats`,
      [userId, others.map(({ id }) => id)],
    );
  });
