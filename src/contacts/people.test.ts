/*
 * Checks the sorting, grouping and merging of people together, on names that begin with a space, a
 * digit, an accent or another script.
 */
import { expect, test } from 'vitest';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { groupedByInitial, initialOf, knownPeople } from './people';

const chatWith = (displayName: string, id = displayName) =>
  ({ otherUser: { id, displayName } }) as ConversationRecord;

test('people are grouped by their initials, and each is listed once', () => {
  const chats = ['emma', '7 of 9', 'Élan', 'Eva', ' bela', 'आशा'].map((name) => chatWith(name));
  // The record without otherUser is skipped, and the second record with the id "emma" replaces the
  // first, so "Emma" remains and "emma" doesn't.
  const people = knownPeople([...chats, {} as ConversationRecord, chatWith('Emma', 'emma')]);
  expect(groupedByInitial(people).map((person) => [initialOf(person), person.displayName])).toEqual(
    [
      ['B', ' bela'],
      ['#', '7 of 9'],
      ['É', 'Élan'],
      ['E', 'Emma'],
      ['E', 'Eva'],
      ['आ', 'आशा'],
    ],
  );
});
