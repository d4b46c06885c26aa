/*
 * Checks the two pure rules for notifications: which screen a tap opens, and which notifications
 * are shown while the app is in use.
 */
import { expect, test } from 'vitest';
import { routeForNotification, shouldPresentInForeground } from './notificationRules';

/**
 * Ends in a capital letter, so the first test also requires that upper case is accepted and passed
 * on unchanged.
 */
const id = '0b0e7a5e-7d0b-4c43-9d55-0d1f6a1c2b3E';

test('a tapped notification only opens screens with a valid id', () => {
  expect(routeForNotification({ type: 'channel_post', channelId: id })).toEqual({
    pathname: '/channels/[id]',
    params: { id },
  });
  // The first two have no type at all, the third has its id under the wrong key, and the last has
  // a path after a valid id.
  const others = [
    null,
    'text',
    { type: 'message', channelId: id },
    { type: 'message', conversationId: `${id}/..` },
  ];
  for (const data of others) expect(routeForNotification(data)).toBeNull();
});

test.for([
  [{ type: 'message', conversationId: 'open' }, false],
  [{ type: 'message', conversationId: 'muted' }, false],
  [{ type: 'message', conversationId: 'other' }, true],
  [{ type: 'call' }, false],
  [{ type: 'call_over' }, false],
  [{ type: 'channel_post' }, true],
] as const)('while Halu is in the foreground, %j is shown: %s', ([data, isShown]) => {
  const isOnScreen = (chat: string) => chat === 'open';
  const foreground = { isOnScreen, isMuted: (chat: string) => chat === 'muted' };
  expect(shouldPresentInForeground(data, foreground)).toBe(isShown);
});
