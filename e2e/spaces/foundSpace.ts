import type { Query } from '../../dev-backend/database.ts';

/**
 * Creates a space directly in the database. The first user owns it, and `channels` maps names to
 * ids.
 */
export async function foundSpace(
  query: Query,
  spaceId: string,
  userIds: string[],
  channels: Map<string, string>,
  name = 'Bench',
) {
  await query(
    `insert into public.spaces (id, owner_id, name, accent, mode) values ($1, $2, $3, '#D6A657', 'community')`,
    [spaceId, userIds[0], name],
  );
  // The role reuses the space's id as its own, and (1 << 45) - 1 sets the lowest 45 permission
  // bits.
  await query(
    `insert into public.space_roles (id, space_id, name, position, permissions) values ($1, $1, '@everyone', 0, (1::bigint << 45) - 1)`,
    [spaceId],
  );
  await query(
    'insert into public.space_members (space_id, user_id) select $1, unnest($2::uuid[])',
    [spaceId, userIds],
  );
  // unnest pairs ids with names by index, and ordinality counts from 1, so the map's first channel
  // gets position 1.
  await query(
    `insert into public.space_channels (id, space_id, type, name, position)
     select id, $1, 'text', name, place from unnest($2::uuid[], $3::text[]) with ordinality as given (id, name, place)`,
    [spaceId, [...channels.values()], [...channels.keys()]],
  );
}
