/*
 * Supplies the cast of the demo: fixed ids, the user records that carry them, and a pool of short
 * chat lines. The seed copies the records into a new database by id, while spaces, messages and
 * voice states refer to people by id alone. An id used there therefore needs a record here, or no
 * name or status can be found for it.
 */
import type { SpaceUser } from '../../../model/space';

export const MEERA = 'u_meera';
export const KABIR = 'u_kabir';
export const TARA = 'u_tara';
export const ROHAN = 'u_rohan';
export const ANANYA = 'u_ananya';
export const VIKRAM = 'u_vikram';
export const ZOYA = 'u_zoya';
export const DEV = 'u_dev';
export const ISHAAN = 'u_ishaan';
export const GUARDIAN = 'u_guardian';

/**
 * The simulation reads status and isBot: people who are offline neither answer nor join an
 * audience, and a bot gets no canned replies.
 */
export const DEMO_USERS: SpaceUser[] = [
  {
    id: MEERA,
    username: 'meera',
    displayName: 'Meera',
    status: 'online',
    activity: '🎙️ Hosting the town hall',
  },
  {
    id: KABIR,
    username: 'kabir',
    displayName: 'Kabir',
    status: 'online',
    activity: '🎧 Listening to old film songs',
  },
  { id: TARA, username: 'tara', displayName: 'Tara', status: 'idle' },
  {
    id: ROHAN,
    username: 'rohan.k',
    displayName: 'Rohan',
    status: 'dnd',
    activity: '🎮 One more round',
  },
  { id: ANANYA, username: 'ananya', displayName: 'Ananya', status: 'online' },
  { id: VIKRAM, username: 'vikram', displayName: 'Vikram', status: 'offline' },
  {
    id: ZOYA,
    username: 'zoya',
    displayName: 'Zoya',
    status: 'online',
    activity: '📚 Revising for Friday',
  },
  { id: DEV, username: 'dev', displayName: 'Dev', status: 'offline' },
  { id: ISHAAN, username: 'ishaan', displayName: 'Ishaan', status: 'online' },
  {
    id: GUARDIAN,
    username: 'guardian',
    displayName: 'Halu Guardian',
    status: 'online',
    isBot: true,
  },
];

/** Each reply has to fit any message. */
export const CANNED_REPLIES = [
  'oh nice',
  'haha true 😄',
  'good point',
  'wait, really?',
  'tell me more',
  'same here',
  'let me think about it',
  'love that ✨',
  'fair enough',
  'count me in 🙌',
  'ha, good one',
  'chai first, then this ☕',
  'I was just thinking that',
  'makes sense',
  '👀',
  'k',
] as const;
