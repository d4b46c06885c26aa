import { expect, test } from 'vitest';
import { groupEventToMessage, parseGroupEvent } from './groupEvents';

const ROW = {
  id: '1',
  conversation_id: 'hikers',
  actor_id: 'asha',
  target_id: 'bela',
  event_type: 'added',
  details: {},
  created_at: '2026-12-26T10:00:00+00:00',
  actor: { display_name: 'Asha' },
  target: { display_name: 'bela' },
};

/** @param userId The person who reads the notice. */
function read(changes: object, userId: string | null = null) {
  const event = parseGroupEvent({ ...ROW, ...changes });
  return event && groupEventToMessage(event, new Map([['asha', 'Asha R.']]), userId);
}

const OWN = { target_id: 'asha' };
const NOBODY = { actor_id: null, target_id: null, actor: null, target: null };

test.each<[type: string, changes: object, others: string, actor: string, target: string]>([
  ['created', {}, 'Asha R. created the group', 'You created the group', ''],
  ['added', {}, 'Asha R. added bela', 'You added bela', 'Asha R. added you'],
  [
    'added',
    { details: { via: 'request' } },
    "Asha R. approved bela's request to join",
    "You approved bela's request to join",
    'Asha R. approved your request to join',
  ],
  [
    'added',
    { details: { via: 'community' } },
    'Bela joined from the community',
    '',
    'You joined from the community',
  ],
  [
    'joined',
    { details: { via: 'invite' } },
    'Bela joined using an invite link',
    '',
    'You joined using an invite link',
  ],
  ['joined', {}, 'Bela joined', '', 'You joined'],
  ['left', {}, 'Bela left', '', 'You left'],
  ['left', NOBODY, 'Someone left', '', ''],
  ['removed', {}, 'Asha R. removed bela', 'You removed bela', 'Asha R. removed you'],
  ['promoted', {}, 'Asha R. made bela an admin', '', 'Asha R. made you an admin'],
  ['demoted', {}, 'Asha R. dismissed bela as admin', '', 'Asha R. dismissed you as admin'],
  ['demoted', OWN, 'Asha R. is no longer an admin', 'You are no longer an admin', ''],
  ['owner_changed', {}, 'Bela is now the group owner', '', 'You are now the group owner'],
  ['renamed', { details: { name: 'Rocks' } }, 'Asha R. renamed the group to "Rocks"', '', ''],
  ['renamed', { details: { name: '' } }, 'Asha R. renamed the group', '', ''],
  ['renamed', NOBODY, 'Someone renamed the group', '', ''],
  ['description_changed', {}, 'Asha R. changed the group description', '', ''],
  ['avatar_changed', {}, 'Asha R. changed the group photo', '', ''],
  ['avatar_changed', { details: { removed: true } }, 'Asha R. removed the group photo', '', ''],
  ['settings_changed', {}, 'Asha R. changed group settings', '', ''],
  [
    'settings_changed',
    { details: { only_admins_send: true } },
    'Asha R. changed group settings: only admins can send messages',
    '',
    '',
  ],
  [
    'settings_changed',
    { details: { only_admins_send: false } },
    'Asha R. changed group settings: all members can send messages',
    '',
    '',
  ],
  ['settings_changed', { details: { deleted: true } }, 'Asha R. deleted the group', '', ''],
])('%s %j reads "%s"', (event_type, changes, others, actor, target) => {
  const event = { event_type, ...changes };
  expect(read(event)?.content).toBe(others);
  if (actor) expect(read(event, 'asha')?.content).toBe(actor);
  if (target) expect(read(event, 'bela')?.content).toBe(target);
});

test('an event becomes a notice in the chat, with the sender "system" if the account was deleted', () => {
  const notice = { id: '1', messageType: 'system', createdAt: ROW.created_at, isOwn: true };
  expect(read({})).toMatchObject({ ...notice, senderUserId: 'asha', senderName: 'Asha R.' });
  expect(read(NOBODY)).toMatchObject({ senderUserId: 'system', senderName: undefined });
});

test('events with an unknown type or invalid fields are skipped', () => {
  for (const changes of [{ event_type: 'archived' }, { created_at: null }, { id: 7 }])
    expect(read(changes)).toBeNull();
  expect(parseGroupEvent(null)).toBeNull();
});
