/*
 * Pins down which chats become shortcuts, in which order, and which links a shortcut may open.
 */
import { expect, test } from 'vitest';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { chatOfShortcut, shortcutsFor } from './shortcutRules';

const NOW = '2026-03-05T10:00:00Z';
/**
 * The name equals the id, so the titles can be compared with the ids below.
 */
const chat = (id: string, marks: Partial<ConversationRecord> = {}) =>
  ({
    id,
    conversationType: 'group',
    groupName: id,
    pinnedAt: null,
    archivedAt: null,
    ...marks,
  }) as ConversationRecord;

test('the app icon offers up to four chats: favourites, then pinned, none archived', () => {
  const chats = [
    chat('one', { pinnedAt: NOW }),
    chat('two', { pinnedAt: NOW }),
    chat('three', { pinnedAt: NOW }),
    chat('four'),
    chat('five'),
    chat('old', { archivedAt: NOW }),
  ];
  // `two` comes before `five`, so the order of the chats counts, not that of the favourites. It is
  // pinned as well but appears once.
  const favorites = { five: true, two: true, old: true } as const;
  expect(shortcutsFor(chats, favorites).map(({ title }) => title)).toEqual([
    'two',
    'five',
    'one',
    'three',
  ]);
});

test('a shortcut can only open a chat', () => {
  const id = '0b9c6f0e-5a70-4d8e-9d9a-2a52c4d1f0aa';
  expect(chatOfShortcut(`/chat/${id}`)).toBe(id);
  // Even a slash at the end makes the link invalid.
  for (const href of [`/chat/${id}/`, `/group/${id}`, 'https://halu.example', undefined])
    expect(chatOfShortcut(href)).toBeUndefined();
});
