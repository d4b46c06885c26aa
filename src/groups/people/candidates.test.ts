/*
 * Checks which people `matching` finds and in which order, with Asha both among the known people
 * and in the directory.
 */
import { expect, test } from 'vitest';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { matching } from './candidates';

const [asha, bela, basha] = ['Asha', 'Bela', 'Basha'].map(
  (displayName): UserSummary => ({
    id: displayName,
    displayName,
    username: `${displayName.toLowerCase()}_7`,
    avatarReference: null,
    about: null,
  }),
) as [UserSummary, UserSummary, UserSummary];

test.each([
  ['', [asha, bela, basha]],
  [' ASH ', [asha, basha]],
  ['@bela_', [bela]],
])(
  'searching for %j lists known people before people from the directory, each once',
  (query, people) => {
    expect(matching([asha, bela], [basha, asha], query)).toEqual(people);
  },
);
