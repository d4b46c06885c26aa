/*
 * Checks that the permission rules in the database give the same results as those in the app.
 * Random spaces are built in memory, stored in batches by STORE, and evaluated on the server by
 * ASK for the same five people. The test then computes each answer again with the app's functions
 * and compares permissions, ranks, viewers and the people reached by each view's topics. A second
 * test compares the bit of each named permission.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { ownBackend } from '../../../../test/backend.ts';
import { oneOf, random, SEED } from '../../../../test/random.ts';
import { FOR_MEMBER, FOR_ROLE, type SpaceChannel } from '../../model/channel';
import { instantiateTemplate } from '../../model/instantiateTemplate';
import {
  computeBasePermissions,
  computeChannelPermissions,
  highestPosition,
} from '../../model/permissionRules';
import { has, NONE, P } from '../../model/permissions';
import type { SpaceMember, SpaceRole } from '../../model/space';
import { toWire } from './wire';

/** `SOAK=1` tests many more spaces. */
const SPACES = process.env.SOAK ? 10_000 : 300;
/**
 * Spaces are stored and queried in batches, so the usual 300 take three rounds.
 */
const AT_ONCE = 100;
const TYPES = ['category', 'text', 'announcement', 'forum', 'voice', 'stage'] as const;

const backend = await ownBackend();
const people = (await Promise.all(['a', 'b', 'c', 'd', 'e'].map(backend.signedIn))).map(
  ({ id }) => id,
);

/**
 * Keeps each item with a chance of one in oneIn, so some(ids, 3) keeps about a third and may keep
 * none.
 */
const some = <Item>(items: Item[], oneIn: number) => items.filter(() => random(oneIn) === 0);
/** Random permissions. ADMINISTRATOR is rare, because it includes all others. */
const someBits = (oneIn: number) =>
  some(Object.values(P), oneIn).reduce((all, bit) => all | bit, NONE) &
  ~(random(5) ? P.ADMINISTRATOR : NONE);

/** The first of `people` owns the space, and the last is not a member. */
function randomSpace() {
  const {
    space,
    roles,
    channels: templates,
    owner,
  } = instantiateTemplate({
    templateId: 'community',
    name: 'Random',
    ownerId: people[0] ?? '',
  });
  // Each permission is set in about half of the roles, but ADMINISTRATOR in about a tenth: it is
  // picked half of the time, and then kept one time in five.
  const ranked: SpaceRole[] = roles.map((role) => ({ ...role, permissions: someBits(2) }));
  const roleIds = roles.map(({ id }) => id);
  // The template's first role is left out of roleIds, though overwrites may still name it. About
  // half of the members have no timeout, and the others have one that ended in 2001 or one that
  // runs until 2999.
  const members: SpaceMember[] = people.slice(0, -1).map((userId) => ({
    ...owner,
    userId,
    roleIds: some(roles.slice(1), 2).map(({ id }) => id),
    timedOutUntil: oneOf([null, null, '2001-01-01T00:00:00Z', '2999-01-01T00:00:00Z']),
  }));
  // Allow and deny are drawn independently, so a permission can be in both. This also tests which
  // of the two wins.
  const overwritesFor = (type: typeof FOR_ROLE | typeof FOR_MEMBER, ids: string[]) =>
    some(ids, 3).map((id) => ({ type, id, allow: someBits(4), deny: someBits(4) }));
  let forRoles = overwritesFor(FOR_ROLE, roleIds);
  const channels = templates.slice(0, 4).flatMap((template): SpaceChannel[] => {
    // Often keep the role overwrites of the previous channel, so that both channels share a view
    // and differ only in the overwrites for members.
    if (random(2)) forRoles = overwritesFor(FOR_ROLE, roleIds);
    // Includes the person who is not a member, so an overwrite can name somebody outside the
    // space.
    const overwrites = [...forRoles, ...overwritesFor(FOR_MEMBER, people)];
    const channel = { ...template, type: oneOf([...TYPES]), parentId: null, overwrites };
    // The thread's fields must be spread after the channel's, or both would have the same id.
    const thread = { id: randomUUID(), type: 'public_thread', parentId: channel.id } as const;
    return random(2) ? [channel] : [channel, { ...channel, ...thread, overwrites: [] }];
  });
  return { space, roles: ranked, members, channels };
}

/**
 * One statement fills all four tables, so foreign keys are checked only when every row is in. Each
 * select * fills the insert's columns by position, so both lists must keep the same order.
 */
const STORE = `
  with spaces as (
    insert into public.spaces (id, owner_id, name, accent, mode)
    select id, "ownerId", 'Random', '#000000', 'community' from jsonb_to_recordset($1) s (id uuid, "ownerId" uuid)
  ), roles as (
    insert into public.space_roles (id, space_id, name, position, permissions)
    select * from jsonb_to_recordset($2) r (id uuid, "spaceId" uuid, name text, position int, permissions bigint)
  ), members as (
    insert into public.space_members (space_id, user_id, role_ids, timed_out_until)
    select * from jsonb_to_recordset($3) m ("spaceId" uuid, "userId" uuid, "roleIds" uuid[], "timedOutUntil" timestamptz)
  )
  insert into public.space_channels (id, space_id, type, parent_id, name, overwrites)
  select * from jsonb_to_recordset($4) c (
    id uuid, "spaceId" uuid, type text, "parentId" uuid, name text, overwrites public.space_overwrite[]
  )`;

interface Row {
  id: string;
  viewers: string[];
  isOpen: boolean;
  /** The topics on which the channel's viewers receive its events. */
  topics: string[];
  /** The people who may join the topic of the channel's view. */
  sharers: string[];
  /**
   * One text for each of the people, in their order: base permissions, channel permissions and
   * rank, separated by spaces.
   */
  answers: string[];
}

/**
 * Ranks are capped at 99 here and in the test, so any higher values count as equal.
 */
const ASK = `
  select channel.id, public.space_viewers(channel) as viewers, public.space_is_open(channel) as "isOpen",
    public.space_viewer_topics(channel) as topics,
    array(
      select person from unnest($2::uuid[]) person
      where public.space_shares_view(public.space_member(space_id, person), public.space_governing(channel))
    ) as sharers,
    array(
      select concat_ws(' ',
        public.space_base_permissions(public.space_member(space_id, person)),
        public.space_channel_permissions(channel, person), least(public.space_rank(space_id, person), 99)
      ) from unnest($2::uuid[]) person
    ) as answers
  from public.space_channels channel where space_id = any ($1)`;

test(`server and app agree on the permissions in random spaces (SEED=${SEED})`, {
  timeout: 20_000 + SPACES * 50,
}, async () => {
  await backend.database.asOwner(async (query) => {
    // This turns off the tables' own triggers for the random rows, but not the internal ones that
    // enforce foreign keys.
    for (const table of ['space_roles', 'space_members', 'space_channels'])
      await query(`alter table public.${table} disable trigger user`);
  });
  for (let done = 0; done < SPACES; done += AT_ONCE) {
    const made = Array.from({ length: AT_ONCE }, randomSpace);
    const rows = await backend.database.asOwner(async (query) => {
      // The order of the parts must match the parameters $1 to $4 of STORE.
      const lists = (['space', 'roles', 'members', 'channels'] as const).map((part) =>
        JSON.stringify(toWire(made.flatMap((one): object => one[part]))),
      );
      await query(STORE, lists);
      return query<Row>(ASK, [made.map(({ space }) => space.id), people]);
    });
    const byChannel = new Map(rows.map((row) => [row.id, row]));
    const sharersByView = new Map(rows.map(({ topics, sharers }) => [topics[0], sharers]));

    for (const context of made)
      for (const channel of context.channels) {
        // If the server returned no row for a channel, answers is undefined and the comparison
        // fails instead of being skipped.
        const { viewers = [], isOpen, topics = [], answers } = byChannel.get(channel.id) ?? {};
        // The last person has no member entry, so undefined is passed on and the rules are also
        // tested for an outsider.
        const everybody = people.map((id) => context.members.find(({ userId }) => userId === id));
        const bitsOf = (member?: SpaceMember) =>
          computeChannelPermissions(member, channel, context);
        expect(answers).toEqual(
          everybody.map((member) =>
            [
              computeBasePermissions(member, context),
              bitsOf(member),
              Math.min(highestPosition(member, context), 99),
            ].join(' '),
          ),
        );
        const viewing = context.members.filter((member) => has(bitsOf(member), P.VIEW_CHANNEL));
        // Sorting changes viewers in place, and the last comparison of this loop relies on that
        // order.
        expect(viewers.sort()).toEqual(viewing.map(({ userId }) => userId).sort());
        // Tested in one direction only: an open channel must be visible to all members, but one
        // that all can view need not be open.
        if (isOpen) expect(viewing).toEqual(context.members);
        if (!topics[0]?.startsWith('spview:')) continue;
        // All channels of a view share its topic, and the server may check any of them to decide
        // who can join. So take the people from any channel of the view.
        const [view, ...named] = topics;
        // Viewers are reached through the view's topic or through a topic of their own, whose
        // seven-character prefix is cut off: "spuser:x" becomes "x". Somebody reached both ways
        // would appear twice and fail the comparison.
        const told = [...(sharersByView.get(view) ?? []), ...named.map((name) => name.slice(7))];
        expect(told.sort()).toEqual(viewers);
      }
  }
});

test('the server and the app use the same bit for each permission', async () => {
  // Names and values of P are listed in the same order, so the rows can be compared by position.
  const rows = await backend.database.asOwner((query) =>
    query<{ bit: string }>('select public.space_bit(unnest($1::text[])) as bit', [Object.keys(P)]),
  );
  expect(rows.map(({ bit }) => BigInt(bit))).toEqual(Object.values(P));
});
