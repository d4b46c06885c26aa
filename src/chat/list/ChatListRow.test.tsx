// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import dayjs from 'dayjs';
import { expect, test } from 'vitest';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useMuteStore } from '../muteStore';
import { ChatListRow } from './ChatListRow';
import { chatWith } from './conversation.fixture';

const yesterday = dayjs().subtract(1, 'day').toISOString();
const lastMessage = {
  content: 'See you at eight',
  preview: '',
  messageType: 'text',
  createdAt: yesterday,
  isOwn: false,
} as const;

const show = (changes: Partial<ConversationRecord>, selected = false) =>
  render(
    <ChatListRow
      conversation={chatWith('Asha', { lastMessage, ...changes })}
      selected={selected}
      onPress={() => {}}
    />,
  ).container.textContent;
const spoken = () => screen.getByRole('button').getAttribute('aria-label');

test('screen readers read the name, unread count, last message, time and marks of a chat', () => {
  useChatPrefsStore.getState().setFavorite('Asha', true);
  useMuteStore.setState({ mutes: { Asha: 'infinity' } });
  show({ unreadCount: 3, pinnedAt: yesterday });
  expect(spoken()).toBe('Asha, 3 unread, See you at eight, Yesterday, Favourite, Muted, Pinned');

  cleanup();
  useChatPrefsStore.getState().setFavorite('Asha', false);
  useMuteStore.setState({ mutes: { Asha: yesterday } });
  useChatPrefsStore.getState().setMarkedUnread('Asha', true);
  show({ mutedUntil: 'infinity' });
  expect(spoken()).toBe('Asha, Marked as unread, See you at eight, Yesterday');
});

test('a draft replaces the last message, except in an open chat and a group that was left', () => {
  useChatPrefsStore.getState().setDraft('Asha', 'I come\nat\n\nnine');
  expect(show({})).toContain('Draft: I come at nine');
  cleanup();
  expect(show({}, true)).toContain('See you at eight');
  cleanup();
  expect(show({ hasLeft: true })).toContain('See you at eight');
});
