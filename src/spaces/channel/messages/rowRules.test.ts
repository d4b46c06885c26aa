/*
 * Checks the row rules with small made-up messages: grouping, mentions and the place of the first
 * unread message.
 */
import { expect, test } from 'vitest';
import { messageOf, type SpaceMessage } from '../../model/message';
import type { SpaceMember } from '../../model/space';
import { firstUnreadId, isGrouped, mentionsMember } from './rowRules';

/**
 * `fields` come last and replace the defaults, so a test names just what matters to it. `atMs` is
 * the time since the epoch, which makes gaps between messages easy to read.
 */
const message = (fields: Partial<SpaceMessage>, atMs = 0) =>
  messageOf({
    id: 'm',
    channelId: 'general',
    spaceId: 'space',
    authorId: 'bela',
    content: '',
    createdAt: new Date(atMs).toISOString(),
    ...fields,
  });

// Each row holds the earlier message before the later one. The gap must be below 300,000 ms, so
// 299,999 is grouped and 300,000 is not.
test.each([
  ['just within five minutes', message({}), message({}, 299_999), true],
  ['five minutes later', message({}), message({}, 300_000), false],
  ['of somebody else', message({ authorId: 'chand' }), message({}), false],
  ['that is a reply', message({}), message({ replyToId: 'm' }), false],
  ['after joining', message({ kind: 'join' }), message({}), false],
])('whether a message %s is grouped with the previous one', (_, prev, next, grouped) => {
  // `isGrouped` takes the later message first, the reverse of the table.
  expect(isGrouped(next, prev)).toBe(grouped);
});

// `plain` is the result with nothing suppressed, `suppressed` the one with both settings on. A
// direct mention counts in both cases.
test.each<[Partial<SpaceMessage>, plain: boolean, suppressed: boolean]>([
  [{ mentions: ['asha'] }, true, true],
  [{ mentionEveryone: true }, true, false],
  [{ mentionRoles: ['mods'] }, true, false],
  [{ mentionRoles: ['guests'], mentions: ['chand'] }, false, false],
  [{ mentions: ['asha'], authorId: 'asha' }, false, false],
])('whether %j mentions Asha', (fields, ...expected) => {
  const asha = { userId: 'asha', roleIds: ['mods'] } as SpaceMember;
  const mentions = (quiet: boolean) =>
    mentionsMember(message(fields), asha, { suppressEveryone: quiet, suppressRoles: quiet });
  expect([mentions(false), mentions(true)]).toEqual(expected);
});

test('the first unread message follows the last read one, if that is loaded', () => {
  const page = [
    message({ id: 'a' }),
    message({ id: 'not sent', failed: true }),
    message({ id: 'b' }),
    message({ id: 'c' }),
  ];
  // After 'a' the failed message is skipped, which gives 'b'. Nothing follows 'c', and the last
  // two ids are not in the page.
  const firsts = ['a', 'c', 'older', null].map((lastRead) => firstUnreadId(page, lastRead));
  expect(firsts).toEqual(['b', null, null, null]);
});
