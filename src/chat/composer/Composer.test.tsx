// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { type ComponentProps, createRef } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useAuthStore } from '@/core/auth/authStore';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import { databaseService } from '@/core/storage/databaseService';
import { forgetStoredRecordings, keptRecordings } from '@/media/voice/keptRecordings';
import { messageWith } from '@/messages/message.fixture';
import { notify } from '@/ui/dialogs';
import { DOUBLE_PRESS_MS } from '@/ui/doublePress';
import { Composer } from './Composer';
import { forgetStoredTexts, type Leaving } from './draft';

vi.mock('@/ui/dialogs');
vi.mock('expo-router', () => ({}));
vi.mock('@/media/voice/keptRecordings');

/**
 * Resolving to true tells the composer that the message is in the chat, so it does not put the
 * text back into the field.
 */
const onSend = vi.fn(async (_text: string, _leaving: Leaving) => true);
const drafts = () => useChatPrefsStore.getState().drafts;
/**
 * The texts in the store's `leaving` map: copies of sent texts that have not yet been confirmed as
 * stored.
 */
const kept = () => Object.values(useChatPrefsStore.getState().leaving).map(({ text }) => text);
const field = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Message' });
const type = (text: string) => fireEvent.change(field(), { target: { value: text } });
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

beforeEach(() => {
  vi.mocked(keptRecordings).mockReturnValue([]);
  vi.mocked(forgetStoredRecordings).mockResolvedValue();
  useAuthStore.setState({ user: { id: 'me', email: '' }, deviceId: 'phone' });
  useChatPrefsStore.setState({ drafts: { bela: 'for Bela' } });
  // A device with a mouse, which also has a keyboard.
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener: () => {} }));
});
// Unmounting comes first, while the fake timers and the `matchMedia` stub are still in place,
// because the composer's effects clear their timers and save the draft at that moment. `mockClear`
// drops the recorded calls, so that `toHaveBeenCalledOnce` counts within one test.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  onSend.mockClear();
});

/**
 * Builds the element with defaults that `changes` can override, because it is spread last.
 * Rerendering with another `conversationId` changes the key of the inner composer, so it is
 * unmounted and mounted anew. With the same id, its state stays.
 */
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
      onAttach={async () => {}}
      isAttaching={false}
      {...changes}
    />
  );
}

test('a draft stays with its chat, even if the person opens another chat at once', async () => {
  const { rerender } = render(composer());
  type('for Asha');
  // No time passes for the delayed save of 300 ms, so the draft for Asha can only reach the store
  // through the save on unmounting.
  rerender(composer({ conversationId: 'bela' }));
  expect(field().value).toBe('for Bela');
  expect(drafts()).toEqual({ asha: 'for Asha', bela: 'for Bela' });

  await act(async () => press('Send'));
  expect(onSend).toHaveBeenCalledWith('for Bela', expect.anything());
  expect(field().value).toBe('');
  expect(drafts()).toEqual({ asha: 'for Asha' });
});

test('a text that was being sent when the app ended is back in the field, unless it was stored as a message', async () => {
  const leaving = (text: string) => ({ conversationId: 'asha', text });
  const getMessage = vi.spyOn(databaseService, 'getMessage');
  getMessage.mockImplementation(async (id) => (id === 'stored' ? messageWith({ id }) : null));
  // One copy has a stored message and the other has none, so only "two" may return to the field.
  const ended = { leaving: { stored: leaving('one'), lost: leaving('two') } };
  useChatPrefsStore.setState(ended);
  await forgetStoredTexts();
  expect(kept()).toEqual(['two']);
  // The clean-up above removed the stored copy. Both are put back to check that the composer makes
  // the same distinction when it recovers texts itself.
  useChatPrefsStore.setState(ended);
  // This promise never settles, so `submit` stays at its `await` and does not call `onStored` by
  // itself.
  onSend.mockReturnValueOnce(new Promise(() => {}));
  const { rerender } = render(composer());
  // Recovery waits for the database after the first render, so the text appears a little later.
  await expect.poll(() => field().value).toBe('two');
  expect(kept()).toEqual([]);

  type('hello');
  press('Send');
  expect([field().value, drafts().asha, kept()]).toEqual(['', undefined, ['hello']]);
  // The message is still being stored.
  rerender(composer({ conversationId: 'bela' }));
  // Mounting the chat again runs the recovery again. It must skip "hello", whose id is in
  // `leavingNow`, or the text would return to the field while it is still being sent.
  rerender(composer());
  expect(field().value).toBe('');
  // Stands for the moment when the message is stored, which is when the copy is no longer needed.
  onSend.mock.lastCall?.[1].onStored();
  expect(kept()).toEqual([]);
});

test('pasting a text that is too long for a message shows a notice', () => {
  render(composer());
  type('x'.repeat(4999));
  // Growing from 4999 to 5000 looks like one more key, so there is no notice. The later jump from
  // 0 to 5000 reaches the limit by more than one character, which is taken for a paste that was
  // cut off.
  type('x'.repeat(5000));
  expect(notify).not.toHaveBeenCalled();
  type('');
  type('x'.repeat(5000));
  expect(notify).toHaveBeenCalledOnce();
});

test('an edit keeps the draft, and the text of a failed edit is back in the field', async () => {
  const editing = messageWith({ content: 'helo' });
  const { rerender } = render(composer());
  type('a new message');

  rerender(composer({ editing }));
  expect(field().value).toBe('helo');
  type('hello');
  // Leaving the edit without `onCancelEdit` keeps its text in memory under the message's id. That
  // is why "hello", and not "helo", is shown when the edit opens again.
  rerender(composer());
  expect(field().value).toBe('a new message');

  // The edit closes before the save reports its failure. The text then has no edit to return to,
  // so it is added to the draft on a new line.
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

test('a waiting voice message is hidden during a text, an edit and the second click on Send', async () => {
  vi.useFakeTimers();
  const waiting = { id: 'voice', uri: 'voice', mimeType: 'audio/webm', durationMs: 5000 };
  vi.mocked(keptRecordings).mockReturnValue([{ ...waiting, waveform: [], size: 1 }]);
  const isOffered = () => screen.queryByRole('button', { name: 'Send voice message' }) !== null;
  // The async `act` lets pending promises and effects settle before the first check.
  const { rerender } = await act(async () => render(composer()));
  expect([isOffered(), document.activeElement]).toEqual([true, field()]);
  type('hello');
  expect(isOffered()).toBe(false);
  await act(async () => press('Send'));
  // The field is empty again here, so only the recent press still hides the recording.
  expect([onSend.mock.lastCall?.[0], isOffered()]).toEqual(['hello', false]);
  act(() => void vi.advanceTimersByTime(DOUBLE_PRESS_MS));
  expect(isOffered()).toBe(true);
  // The caption is blank, so this shows that the edit itself hides the recording, not a text in
  // the field.
  rerender(composer({ editing: messageWith({ content: '', messageType: 'image' }) }));
  expect(isOffered()).toBe(false);
  rerender(composer());
  expect(isOffered()).toBe(true);
});

test('a double click discards one waiting voice message, not the next one too', async () => {
  vi.useFakeTimers();
  const waiting = ['one', 'two'].map((id) => ({ id, uri: `file:///${id}`, size: 1 }));
  // The list is built anew on each call, so a later call sees what has been removed from
  // `waiting`.
  vi.mocked(keptRecordings).mockImplementation(() =>
    waiting.map((file) => ({ ...file, mimeType: 'audio/webm', durationMs: 5000, waveform: [] })),
  );
  await act(async () => render(composer()));
  // Removed before the press, so that a read of the list after discarding finds only "two".
  waiting.shift();
  await act(async () => press('Discard recording'));
  // "two" is still waiting, but it stays hidden until `DOUBLE_PRESS_MS` has passed, so a second
  // click cannot hit its button.
  expect(screen.queryByRole('button', { name: 'Discard recording' })).toBeNull();
  act(() => void vi.advanceTimersByTime(DOUBLE_PRESS_MS));
  expect(screen.queryByRole('button', { name: 'Discard recording' })).not.toBeNull();
});

test('Enter sends the text, except with Shift or while a word is being composed, and first completes a mention', () => {
  const people = [{ id: 'ann', displayName: 'Ann Lee' }] as never;
  render(composer({ people }));
  const enter = (changes = {}) => fireEvent.keyDown(field(), { key: 'Enter', ...changes });
  type('hi @an');
  enter({ shiftKey: true });
  enter({ isComposing: true });
  // Safari reports a word that is being composed like this.
  enter({ keyCode: 229 });
  expect(field().value).toBe('hi @an');
  // The query "an" matches Ann Lee, so this Enter only inserts the name with a space after it. The
  // next one sends the text, trimmed.
  enter();
  expect(field().value).toBe('hi @Ann Lee ');
  enter();
  expect(onSend).toHaveBeenCalledWith('hi @Ann Lee', expect.anything());
  // The field is empty after sending, so this Enter must do nothing.
  enter();
  // A draft that is restored while Enter is still held down.
  type('not yet');
  enter({ repeat: true });
  // One call in total covers both the Enter in the empty field and the repeated one.
  expect(onSend).toHaveBeenCalledOnce();
});
