// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { after, messageWith } from '@/messages/message.fixture';
import { type ChatState, useMessagesStore } from '@/messages/openChat/openChatStore';
import { copyText } from '@/platform/system/clipboard';
import { showDialog } from '@/platform/system/dialogs';
import { useChatMessaging } from './useChatMessaging';

vi.mock('@/platform/system/clipboard', () => ({ copyText: vi.fn(async () => {}) }));
vi.mock('@/platform/system/dialogs', () => ({ showDialog: vi.fn(async () => null) }));

/**
 * The store as it was at the start, with its real actions. Tests put mocks in place of actions
 * such as star or forward, and writing this state back after each test undoes that.
 */
const real = useMessagesStore.getState();
const [first, second, photo] = [
  messageWith({ id: 'first', content: 'one' }),
  messageWith({ id: 'second', content: 'two', starred: true, createdAt: after(1) }),
  messageWith({ id: 'photo', messageType: 'image', createdAt: after(2) }),
];

/**
 * Replaces the whole map of chats, so the hook sees exactly these messages in this order. A second
 * call within a test plays the part of messages that change or disappear.
 */
const show = (...messages: MessageRecord[]) =>
  useMessagesStore.setState({ chats: { chat: { messages } as ChatState } });
const open = () => renderHook(() => useChatMessaging('chat', 'asha')).result;

beforeEach(() => show(first, second, photo));
afterEach(() => {
  useMessagesStore.setState(real);
  vi.mocked(showDialog).mockClear();
});

test('selected messages are copied in the order of the chat, not of the selection', async () => {
  const chat = open();
  act(() => chat.current.startSelect(second));
  act(() => chat.current.toggleSelect(photo));
  // The oldest message is selected last on purpose. The text still starts with "one", because the
  // selection is filtered out of the chat's own list, and the photo adds no line because it is not
  // a text.
  act(() => chat.current.toggleSelect(first));
  await act(() => chat.current.copySelection());
  expect(copyText).toHaveBeenCalledWith('one\ntwo');
  expect(chat.current.selecting).toBe(false);
});

test('a message that cannot be deleted stays selected, and the person is told', async () => {
  // Messages are deleted from the oldest on, so "first" goes and leaves the store, then "second"
  // throws. The loop stops there: "photo" is not tried, and only one dialog appears.
  const deleteMessage = vi.fn(async ({ id }: MessageRecord) => {
    if (id === 'second') throw new Error('The message is locked');
    show(second, photo);
  });
  useMessagesStore.setState({ deleteMessage });
  const chat = open();
  act(() => chat.current.startSelect(photo));
  act(() => chat.current.toggleSelect(second));
  act(() => chat.current.toggleSelect(first));
  await act(() => chat.current.deleteSelectionForMe());
  expect(chat.current.selectedMessages).toEqual([second, photo]);
  expect(showDialog).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ title: 'Couldn’t delete', message: 'The message is locked' }),
  );
});

test('selected messages get a star, or lose it if all of them have one', async () => {
  const star = vi.fn(async () => {});
  useMessagesStore.setState({ star });
  const chat = open();
  // One of the two has no star, so both are passed on with true. In the next call the only message
  // has a star already, so the value is false.
  await act(() => chat.current.toggleStar([first, second]));
  await act(() => chat.current.toggleStar([second]));
  expect(star.mock.calls).toEqual([
    [[first, second], true],
    [[second], false],
  ]);
});

test('messages that cannot be forwarded are skipped, and the sheet stays open until something was sent', async () => {
  const chat = open();
  // With nothing left to forward, no sheet opens. In the next call the photo is dropped and the
  // text message goes on alone.
  act(() => chat.current.openForward([photo]));
  expect(chat.current.forwarding).toBeNull();
  act(() => chat.current.openForward([photo, first]));
  expect(chat.current.forwarding).toEqual([first]);
  // Too many messages are refused at once. The sheet would only disable its button, without a
  // reason.
  act(() => chat.current.openForward(Array(31).fill(second)));
  // The refused selection did not replace the earlier one.
  expect(chat.current.forwarding).toEqual([first]);
  expect(showDialog).toHaveBeenLastCalledWith(
    expect.objectContaining({ message: 'You can forward up to 30 messages at a time.' }),
  );

  const forward = vi.fn();
  useMessagesStore.setState({ forward });
  // A rejected call keeps the messages, so the person can try again. A call that resolves closes
  // the sheet, even if its result counts a failure.
  forward.mockRejectedValueOnce(new Error('refused'));
  await act(() => chat.current.doForward(['family']));
  expect(chat.current.forwarding).toEqual([first]);
  forward.mockResolvedValueOnce({ sent: [], failed: 1 });
  await act(() => chat.current.doForward(['family']));
  expect(chat.current.forwarding).toBeNull();
});

test('saving an edit returns false if it fails, so that the text can be restored', async () => {
  // Stops the clock at the time of sending, so that the message is still young enough to be
  // edited.
  vi.spyOn(Date, 'now').mockReturnValue(Date.parse(after(0)));
  const edit = vi.fn(async () => Promise.reject(new Error('refused')));
  useMessagesStore.setState({ edit });
  const chat = open();
  expect(chat.current.startEdit(messageWith({ isOwn: false }))).toBeNull();
  act(() => expect(chat.current.startEdit(first)).toBe('one'));
  let isSaved = true;
  await act(async () => {
    isSaved = await chat.current.submitEdit('won');
  });
  expect(isSaved).toBe(false);
  // The edit ends before the result is known. The returned false is therefore the caller's only
  // sign to bring the text back.
  expect(chat.current.editing).toBeNull();
});

test('a deleted message is no longer edited or forwarded, and its history closes', async () => {
  vi.spyOn(Date, 'now').mockReturnValue(Date.parse(after(0)));
  const chat = open();
  await act(async () => {
    chat.current.startEdit(first);
    chat.current.openForward([first, second]);
    await chat.current.showHistory(first);
  });
  expect(chat.current).toMatchObject({ editing: first, history: [{ text: 'one' }] });
  // One change in the store has to reach all three: the edit and the history check revokedAt, and
  // the forward list is filtered again on each render.
  act(() => show({ ...first, content: undefined, revokedAt: after(3) }, second));
  expect(chat.current).toMatchObject({ editing: null, history: null, forwarding: [second] });
});

test('an edit continues when its chat is opened again, until the time for editing is over', () => {
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.parse(after(0)));
  const chat = open();
  act(() => void chat.current.startEdit(first));
  // The second hook has no state of its own yet. It finds the id in the map that useHeldMessage
  // shares between screens.
  expect(open().current.editing).toEqual(first);
  // The time limit is checked when a screen starts, so the hook must be rendered anew to notice
  // that 16 minutes have passed.
  now.mockReturnValue(Date.parse(after(0)) + 16 * 60_000);
  expect(open().current.editing).toBeNull();
});
