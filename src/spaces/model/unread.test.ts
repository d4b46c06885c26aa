/*
 * Checks how `unreadSummary` combines last messages, read states and notification settings into
 * marks for channels and for the space. The tests share one channel with an unread message and
 * three mentions, and vary the settings or the channel type around it.
 */
import { expect, test } from 'vitest';
import type { SpaceChannel } from './channel';
import type { NotificationSetting } from './message';
import { unreadSummary } from './unread';

/**
 * A fixed time is passed in, so mutes start and end the same on every run.
 */
const NOW = Date.parse('2026-03-05T10:00Z');
const general = { id: 'general', type: 'text', lastMessageId: 'new' } as SpaceChannel;
const behind = { general: { channelId: 'general', lastReadMessageId: 'old', mentionCount: 3 } };
const here = { channelId: 'general' };

// An entry without `channelId` is the setting of the whole space. A muted space loses only its own
// mark: the channel still shows as unread, because its own setting isn't muted.
test.each<[string, Omit<NotificationSetting, 'spaceId'>[], channel: boolean, space: boolean]>([
  ['no setting', [], true, true],
  ['a muted channel', [{ ...here, level: 'nothing' }], false, false],
  ['a mute that is over', [{ ...here, mutedUntil: '2026-03-05T09:59Z' }], true, true],
  ['a muted space', [{ mutedUntil: '2026-03-06T10:00Z' }, { ...here, level: 'all' }], true, false],
  ['a channel for mentions only', [{ ...here, level: 'mentions' }], true, false],
  ['a space for mentions only', [{ level: 'mentions' }], true, false],
  ['an exception to that', [{ level: 'mentions' }, { ...here, level: 'all' }], true, true],
])('unread marks with %s, which never hides mentions', (_, settings, channel, space) => {
  const ofSpace = settings.map((setting) => ({ spaceId: 'space', ...setting }));
  expect(unreadSummary([general], behind, ofSpace, NOW)).toEqual({
    byChannel: { general: { unread: channel, mentions: 3 } },
    unread: space,
    mentions: 3,
  });
});

// The forum shows 0 + 3 mentions, but the total adds only each channel's own count: 0 + 3, not 6.
test('a mention in a post marks the post and its forum, and counts once for the space', () => {
  const forum = { id: 'forum', type: 'forum' } as SpaceChannel;
  const post = { id: 'general', type: 'public_thread', parentId: 'forum' } as SpaceChannel;
  expect(unreadSummary([forum, post], behind, [], NOW)).toMatchObject({
    byChannel: { forum: { mentions: 3 }, general: { mentions: 3 } },
    mentions: 3,
  });
});

// Without a read state nothing counts as new.
test('new messages in a thread, or in a channel that was never opened, do not mark the space as unread', () => {
  const thread = unreadSummary([{ ...general, type: 'public_thread' }], behind, [], NOW);
  expect(thread).toMatchObject({ unread: false, byChannel: { general: { unread: true } } });
  expect(unreadSummary([general], {}, [], NOW)).toMatchObject({ unread: false, mentions: 0 });
});
