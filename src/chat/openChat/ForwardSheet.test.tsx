// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useChatsStore } from '@/messages/list/chatsStore';
import { messageWith } from '@/messages/message.fixture';
import { ForwardSheet } from './ForwardSheet';

// Every one of the six chats is tapped in order, so the limit alone decides what is left. With
// five, the sixth tap changes nothing; with one, each tap replaces the choice before it and '6'
// remains.
test.each([
  ['five chats at most', 3, ['1', '2', '3', '4', '5']],
  ['one chat, the last one chosen, after many hops', 4, ['6']],
])('a message can be forwarded to %s', async (_, forwardCount, chosen) => {
  const groups = ['1', '2', '3', '4', '5', '6'].map((id) => ({ id, groupName: `Group ${id}` }));
  // The sheet reads its chats from this store, so it is filled before the render.
  useChatsStore.setState({ conversations: groups as ConversationRecord[] });
  const onForward = vi.fn(async () => {});
  render(
    <ForwardSheet
      messages={[messageWith({ forwardCount })]}
      onClose={() => {}}
      onForward={onForward}
    />,
  );
  for (const chat of screen.getAllByRole('checkbox')) fireEvent.click(chat);
  // The async `act` also covers the state update that follows the awaited `onForward`.
  await act(async () => fireEvent.click(screen.getByRole('button', { name: /^Send to/ })));
  expect(onForward).toHaveBeenCalledWith(chosen);
});
