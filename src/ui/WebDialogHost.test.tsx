// @vitest-environment jsdom
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { Button } from './Button';
import { confirmAction, notify } from './dialogs';
import { WebDialogHost } from './WebDialogHost';

/**
 * A name given as a string has to match in full, so "Delete" doesn't find "Delete it". Throws if
 * there is no such button, which makes `waitFor` try again.
 */
const button = (name: string) => screen.getByRole('button', { name });

/** Presses a key. Like browsers, and unlike jsdom, Enter also clicks the focused button. */
function press(key: string, { repeat = false } = {}) {
  const target = document.activeElement ?? document.body;
  // `fireEvent` returns false if a handler called `preventDefault`. The click is then left out, as
  // in a browser.
  const goesOn = fireEvent.keyDown(target, { key, repeat });
  if (goesOn && key === 'Enter') fireEvent.click(target);
  fireEvent.keyUp(target, { key });
}

function showDeleteButton() {
  const onConfirm = vi.fn();
  const question = { title: 'Delete?', message: '', confirmLabel: 'Delete it', onConfirm };
  render(
    <>
      <Button label="Delete" onPress={() => confirmAction(question)} />
      <WebDialogHost />
    </>,
  );
  // `press` sends its keys to the focused element, and this is also the button that has to get the
  // focus back.
  button('Delete').focus();
  return onConfirm;
}

test('a confirmation dialog focuses "Cancel", and restores the focus when it closes', async () => {
  const onConfirm = showDeleteButton();

  press('Enter');
  await waitFor(() => expect(document.activeElement).toBe(button('Cancel')));
  press('Escape');
  await waitFor(() => expect(document.activeElement).toBe(button('Delete')));

  press('Enter');
  await waitFor(() => expect(document.activeElement).toBe(button('Cancel')));
  // "Cancel" has the focus, so Enter clicks it, and the dialog closes without calling `onConfirm`.
  press('Enter');
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  expect(onConfirm).not.toHaveBeenCalled();
});

test('a press on the confirming button runs the action once and closes the dialog', async () => {
  const onConfirm = showDeleteButton();
  press('Enter');
  await waitFor(() => button('Delete it').focus());
  press('Enter');
  await waitFor(() => expect(onConfirm).toHaveBeenCalledOnce());
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('notices are shown one after another, and an Enter key that is still held closes none', async () => {
  render(<WebDialogHost />);
  // Both notices are queued outside of any React event, so `act` is needed to render the result
  // before the test goes on.
  act(() => {
    notify('First');
    notify('Second', 'With a reason.');
  });
  await waitFor(() => expect(document.activeElement).toBe(button('Got it')));
  // `press` would click the focused button here if nothing prevented the default of a repeated
  // key, and "First" would close.
  press('Enter', { repeat: true });
  expect(screen.getByRole('dialog', { name: 'First' })).toBeTruthy();

  press('Enter');
  await waitFor(() => screen.getByRole('dialog', { name: 'Second' }));
});
