/*
 * Checks which selections may be forwarded to how many chats, what the forwarded payload contains
 * and which label a forward count gets. Two shared messages, a plain text and a photo with a local
 * file, serve as the starting point for the variants.
 */
import { expect, test } from 'vitest';
import { after, messageWith, photoMedia } from '../message.fixture';
import { buildForwardPayload, checkForwardSelection, forwardLabel } from './forwardRules';

const text = messageWith();
/**
 * `localUri` and `playedAt` belong to this device, and the payload test below proves that they are
 * not sent along.
 */
const photo = messageWith({
  messageType: 'image',
  media: { ...photoMedia, localUri: 'file:///a', playedAt: after(0) },
});

// A count of 3 becomes 4 by forwarding and still allows five chats. A count of 4 becomes 5, which
// limits the whole selection to one chat, even though the other message is new.
test.each([
  [[], 0, 'Select at least one message.'],
  [Array(31).fill(text), 1, 'You can forward up to 30 messages at a time.'],
  [[text, messageWith({ revokedAt: after(0) })], 1, 'Some of these messages can’t be forwarded.'],
  [[messageWith({ status: 'failed' })], 1, 'Some of these messages can’t be forwarded.'],
  [[messageWith({ content: '' })], 1, 'Some of these messages can’t be forwarded.'],
  [[messageWith({ messageType: 'image' })], 1, 'Some of these messages can’t be forwarded.'],
  [[messageWith({ messageType: 'poll' })], 1, 'Some of these messages can’t be forwarded.'],
  [[text], 0, 'Choose at least one chat.'],
  [Array(30).fill(photo), 5, undefined],
  [[text], 6, 'You can forward to up to 5 chats at a time.'],
  [[messageWith({ forwardCount: 3 })], 5, undefined],
  [[text, messageWith({ forwardCount: 4 })], 1, undefined],
  [
    [text, messageWith({ forwardCount: 4 })],
    2,
    'Messages forwarded many times can only be sent to one chat at a time.',
  ],
])('forwarding %o to %i chats: %s', (messages, chatCount, reason) => {
  expect(checkForwardSelection(messages, chatCount)).toEqual(
    reason ? { ok: false, reason } : { ok: true },
  );
});

test('a forwarded message keeps its text and attachment, and counts one more forward', () => {
  const media = { ...photoMedia, mediaId: 'copy' };
  expect(buildForwardPayload(text, null)).toEqual({ t: 'text', body: 'hello', fwd: 1 });
  // The count stops at 1000 instead of growing to 1001.
  expect(buildForwardPayload(messageWith({ forwardCount: 1000 }), null)?.fwd).toBe(1000);
  // The strict comparison also fails on extra keys that are undefined, so the local fields must be
  // absent altogether.
  expect(buildForwardPayload(photo, 'copy')).toStrictEqual({
    t: 'media',
    kind: 'image',
    caption: 'hello',
    media,
    fwd: 1,
  });
  expect(buildForwardPayload({ ...photo, messageType: 'document' }, 'copy')).toEqual({
    t: 'media',
    kind: 'document',
    media,
    fwd: 1,
  });
  // Without a copy of the attachment there is nothing the other chat could open, so no payload is
  // built.
  expect(buildForwardPayload(photo, null)).toBeNull();
  expect(buildForwardPayload({ ...text, deletedAt: after(0) }, null)).toBeNull();
});

test('a label shows that a message was forwarded, or forwarded many times', () => {
  expect([undefined, 0, 1, 4, 5].map((count) => forwardLabel(count))).toEqual([
    null,
    null,
    'Forwarded',
    'Forwarded',
    'Forwarded many times',
  ]);
});
