/*
 * Runs findChats over four chats, with a table of queries, filters and the ids expected in order.
 */
import { expect, test } from 'vitest';
import { type ChatFilter, findChats } from './chatFilters';
import { chatWith } from './conversation.fixture';

const AT = '2026-03-05T10:00:00Z';
const chats = [
  chatWith('Asha', { unreadCount: 2 }),
  chatWith('Bela'),
  chatWith('Chandra', { groupName: 'Hills' }),
  chatWith('Dev', { archivedAt: AT, unreadCount: 1 }),
];
/**
 * The keys are chat ids, which chatWith takes from the group name or the person. Dev is a
 * favourite but archived, so the favourites filter without a search leaves it out.
 */
const marks = { favorites: { Bela: true, Dev: true }, markedUnread: { Hills: true } } as const;

test.each<[string, ChatFilter, string[]]>([
  ['', 'all', ['Asha', 'Bela', 'Hills']],
  ['', 'unread', ['Asha', 'Hills']],
  ['', 'favorites', ['Bela']],
  ['', 'groups', ['Hills']],
  ['', 'direct', ['Asha', 'Bela']],
  // A search includes archived chats, and finds groups by their members too.
  [' DEV ', 'all', ['Dev']],
  ['bela_', 'all', ['Bela']],
  ['chandra_x', 'all', ['Hills']],
  ['a', 'unread', ['Asha', 'Hills']],
])('searching for "%s" in the filter "%s" finds %j', (query, filter, found) => {
  expect(findChats(chats, query, filter, marks).map(({ id }) => id)).toEqual(found);
});
