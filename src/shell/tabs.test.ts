import { expect, test } from 'vitest';
import { railSectionFor } from './tabs';

test.each([
  ['/starred', 'chats'],
  ['/stories/privacy', 'chats'],
  ['/group/7', 'chats'],
  ['/qr/scan', 'contacts'],
  ['/backup', 'settings'],
  ['/settings/privacy', 'settings'],
  // The tabs draw the rail themselves, and chats and calls have none.
  ['/settings', undefined],
  ['/chats', undefined],
  ['/chat/7', undefined],
  ['/call/7', undefined],
  ['/stories-of-mine', undefined],
])('beside the screen %s, the rail marks the tab %s', (path, tab) => {
  expect(railSectionFor(path)).toBe(tab);
});
