import { Database, type Query } from '../dev-backend/database.ts';
import { askService } from './askService.ts';

/** Works with all rights on the database of the backend that devices and browsers share. */
export async function onServer<Result>(work: (query: Query) => Promise<Result>): Promise<Result> {
  const database = new Database((await askService('backend')).databaseUrl);
  try {
    return await database.asOwner(work);
  } finally {
    await database.close();
  }
}

/** The person can do that much more of a kind, such as 'deliveries'; all of it when left out. */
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
