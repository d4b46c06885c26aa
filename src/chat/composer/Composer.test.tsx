// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { type ComponentProps, createRef } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useAuthStore } from '@/core/auth/authStore';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import { messageWith } from '@/messages/message.fixture';
import { notify } from '@/ui/dialogs';
import { Composer } from './Composer';

vi.mock('@/ui/dialogs');
vi.mock('expo-router', () => ({}));

const onSend = vi.fn(async (_text: string, _onStored: () => void) => true);
const drafts = () => useChatPrefsStore.getState().drafts;
const field = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Message' });
const type = (text: string) => fireEvent.change(field(), { target: { value: text } });
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

beforeEach(() => {
  useAuthStore.setState({ user: { id: 'me', email: '' }, deviceId: 'phone' });
  useChatPrefsStore.setState({ drafts: { bela: 'for Bela' } });
  // A mouse, and so a keyboard.
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener: () => {} }));
});
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
  onSend.mockClear();
});

function composer(changes: Partial<ComponentProps<typeof Composer>> = {}) {
  const nothing = () => {};
  return (
    <Composer
      conversationId="asha"
      chatName="Asha"
      people={[]}
      inputRef={createRef()}
      replyTo={null}
      onCancelReply={nothing}
      onCloseNotSent={() => {}}
      onSend={onSend}
      editing={null}
      onCancelEdit={nothing}
      onSaveEdit={async () => true}
      onTyping={nothing}
      onAttach={nothing}
      isAttaching={false}
      {...changes}
    />
  );
}

test('what is typed stays with its chat, however quickly the person leaves', async () => {
  const { rerender } = render(composer());
  type('for Asha');
  rerender(composer({ conversationId: 'bela' }));
  expect(field().value).toBe('for Bela');
  expect(drafts()).toEqual({ asha: 'for Asha', bela: 'for Bela' });

  await act(async () => press('Send'));
  expect(onSend).toHaveBeenCalledWith('for Bela', expect.any(Function));
  expect(field().value).toBe('');
  expect(drafts()).toEqual({ asha: 'for Asha' });
});

test('a text that is sent leaves the device only when its message is stored', async () => {
  onSend.mockReturnValueOnce(new Promise(() => {}));
  const { rerender } = render(composer());
  type('hello');
  press('Send');
  expect(field().value).toBe('');
  expect(drafts().asha).toBe('hello');

  type('you');
  rerender(composer({ conversationId: 'bela' }));
  expect(drafts().asha).toBe('hello\nyou');
  rerender(composer());
  expect(field().value).toBe('you');
  act(() => onSend.mock.lastCall?.[1]());
  expect(drafts().asha).toBe('you');
});

test('who pastes more than fits in a message is told', () => {
  render(composer());
  type('x'.repeat(4999));
  type('x'.repeat(5000));
  expect(notify).not.toHaveBeenCalled();
  type('');
  type('x'.repeat(5000));
  expect(notify).toHaveBeenCalledOnce();
});

test('an edit leaves the draft alone, and one that fails comes back', async () => {
  const editing = messageWith({ content: 'helo' });
  const { rerender } = render(composer());
  type('a new message');

  rerender(composer({ editing }));
  expect(field().value).toBe('helo');
  type('hello');
  rerender(composer());
  expect(field().value).toBe('a new message');

  const onSaveEdit = vi.fn(async () => {
    rerender(composer());
    return false;
  });
  rerender(composer({ editing, onSaveEdit }));
  expect(field().value).toBe('hello');
  await act(async () => press('Save edit'));
  expect(onSaveEdit).toHaveBeenCalledWith('hello');
  expect(field().value).toBe('a new message\nhello');
  expect(onSend).not.toHaveBeenCalled();
});

test('the Enter key sends, but not inside a word or with Shift, and finishes a name first', () => {
  const people = [{ id: 'ann', displayName: 'Ann Lee' }] as never;
  render(composer({ people }));
  const enter = (changes = {}) => fireEvent.keyDown(field(), { key: 'Enter', ...changes });
  type('hi @an');
  enter({ shiftKey: true });
  enter({ isComposing: true });
  expect(field().value).toBe('hi @an');
  enter();
  expect(field().value).toBe('hi @Ann Lee ');
  enter();
  expect(onSend).toHaveBeenCalledWith('hi @Ann Lee', expect.any(Function));
  enter();
  // A draft that comes back while the key is still held down.
  type('not yet');
  enter({ repeat: true });
  expect(onSend).toHaveBeenCalledOnce();
});
