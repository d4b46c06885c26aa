/*
 * Feeds two presence records of 3000 members to SpacePresence and expects one event for each: the
 * first with everybody, the second with only the member whose status changed.
 */
import { expect, test } from 'vitest';
import type { SpacesEvent } from '../spacesEvents';
import { SpacePresence } from './spacePresence';

test('thousands of members who are online when a space is joined are reported in one event', () => {
  const events: SpacesEvent[] = [];
  const presence = new SpacePresence('me', (event) => events.push(event));
  const present = Object.fromEntries(Array.from({ length: 3000 }, (_, n) => [`u${n}`, [{}]]));
  presence.hear('club', present);
  presence.hear('club', { ...present, u7: [{ status: 'dnd' }] });
  expect(events).toMatchObject([
    { type: 'user.upsert', users: { length: 3000 } },
    { type: 'user.upsert', users: [{ id: 'u7', status: 'dnd' }] },
  ]);
});
