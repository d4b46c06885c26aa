// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { MessageStatus } from '@/core/storage/messageRecord';
import { messageWith } from '@/messages/message.fixture';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { useNotSent } from './useNotSent';

test('an unsent message is reported until it is sent, whatever else is sent', () => {
  const { result } = renderHook(() => useNotSent('chat'));
  const reason = () => result.current.reason;
  const shown = (...statuses: MessageStatus[]) => {
    const messages = statuses.map((status, i) => messageWith({ id: `${i}`, status }));
    // Ids are positions in the list, so a later call gives the same messages a new status.
    act(() => useMessagesStore.setState({ chats: { chat: { messages } } } as never));
    return messages;
  };
  const [old, ...sent] = shown('failed', 'failed', 'sent');
  // The first message has failed too, but noteResult never received it, so it was not written on
  // this screen and gives no reason.
  expect(old && reason()).toBeNull();
  // The last of these was sent. Its result must not hide the earlier failure.
  for (const message of sent) act(() => result.current.noteResult(message));
  expect(reason()).toMatch(/connection/);
  shown('failed', 'sending', 'sent');
  expect(reason()).toBeNull();
  shown('failed', 'failed', 'sent');
  expect(reason()).toMatch(/connection/);
  act(() => result.current.close());
  expect(reason()).toBeNull();
  // A message that is loaded from the device again has lost the server's reason.
  if (old) act(() => result.current.noteResult({ ...old, refusal: 'They left.' }));
  // The message in the store carries no refusal here. The reason comes from the copy that
  // noteResult kept.
  shown('failed');
  expect(reason()).toBe('They left.');
});
