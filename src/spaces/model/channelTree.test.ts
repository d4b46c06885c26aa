/*
 * Checks `channelTree` against one small space, seen by its owner, by a member with an overwrite
 * of her own and by a plain member. Each expected string lists the ids of one section, with the
 * category first.
 */
import { expect, test } from 'vitest';
import { FOR_MEMBER, FOR_ROLE, type SpaceChannel } from './channel';
import { channelTree } from './channelTree';
import type { PermContext } from './permissionRules';
import { P } from './permissions';
import type { SpaceMember } from './space';

/**
 * The role for everyone has the id of the space, so this hides a channel from all but the
 * exceptions.
 */
const hidden = { type: FOR_ROLE, id: 'space', allow: 0n, deny: P.VIEW_CHANNEL } as const;
const forBela = { type: FOR_MEMBER, id: 'bela', allow: P.VIEW_CHANNEL, deny: 0n } as const;

/**
 * Listed out of order on purpose of the sort: "lounge" has position 0 but follows "help" with 2,
 * because voice channels come last. The thread "aside" must not appear.
 */
const channels = [
  { id: 'staff', type: 'category', position: 2, overwrites: [hidden] },
  { id: 'empty', type: 'category', position: 1 },
  { id: 'main', type: 'category', position: 0 },
  { id: 'lounge', type: 'voice', parentId: 'main', position: 0 },
  { id: 'help', type: 'forum', parentId: 'main', position: 2 },
  { id: 'general', type: 'text', parentId: 'main', position: 1 },
  { id: 'aside', type: 'public_thread', parentId: 'general' },
  { id: 'plans', type: 'text', parentId: 'staff', overwrites: [hidden, forBela] },
  { id: 'rules', type: 'text' },
].map((channel) => ({ position: 0, overwrites: [], ...channel }) as unknown as SpaceChannel);

const context = {
  space: { id: 'space', ownerId: 'asha' },
  roles: [{ id: 'space', permissions: P.VIEW_CHANNEL }],
  channels,
} as PermContext;

// Bela can't view "staff", yet gets the section because she may view "plans" in it. Only the owner
// may manage channels, so only Asha sees "empty".
test.each([
  ['asha', ['rules', 'main general help lounge', 'empty', 'staff plans']],
  ['bela', ['rules', 'main general help lounge', 'staff plans']],
  ['chand', ['rules', 'main general help lounge']],
])('%s sees only channels that they may view, in the order of the sidebar', (userId, sections) => {
  const tree = channelTree({ userId, roleIds: [] } as unknown as SpaceMember, context);
  // The section without a category has null there, which adds no id.
  const names = tree.map(({ category, channels }) =>
    [category, ...channels].flatMap((channel) => channel?.id ?? []).join(' '),
  );
  expect(names).toEqual(sections);
});
