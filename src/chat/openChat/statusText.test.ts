/*
 * Calls statusText with fixed typists, presence and clock, so the results depend on no store and
 * no real time. The first table covers the long form of the line, the second the short form of a
 * last-seen time.
 */
import { expect, test } from 'vitest';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { t } from '@/i18n/translate';
import { after, SENT } from '@/messages/message.fixture';
import { statusText } from './statusText';

const away = { online: false, lastSeenAt: null };

test.each([
  ['group', [], away, '3 members'],
  ['group', ['Ann Lee'], away, 'Ann is typing…'],
  ['group', ['Ann Lee', 'Bela'], away, 'Ann, Bela are typing…'],
  ['direct', ['Ann Lee'], { ...away, online: true }, 'typing…'],
  ['direct', [], { ...away, online: true }, 'Online'],
  ['direct', [], { ...away, lastSeenAt: after(-120_000) }, 'Last seen 2 min ago'],
  ['direct', [], away, 'End-to-end encrypted'],
] as const)(
  'a %s chat with %j typing and the presence %j shows "%s"',
  (conversationType, typists, presence, text) => {
    // Three empty members are enough, because only their number is read: it gives "3 members".
    const conversation = { conversationType, members: [{}, {}, {}] } as ConversationRecord;
    expect(statusText(t, conversation, [...typists], presence, SENT)).toBe(text);
  },
);

test.each([
  [1, /^Seen yesterday$/],
  [2, /^Seen [A-Z][a-z]{2}$/],
])('a person who was seen %i days ago has a short text like %s', (days, text) => {
  // The short form is reached only when nobody types and the person is offline with a known
  // last-seen time. Members can be left out, since only groups count them.
  const conversation = { conversationType: 'direct' } as ConversationRecord;
  const presence = { ...away, lastSeenAt: after(-days * 86_400_000) };
  expect(statusText(t, conversation, [], presence, SENT, true)).toMatch(text);
});
