// @vitest-environment jsdom
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { Button } from './Button';
import { confirmAction, notify } from './dialogs';
import { WebDialogHost } from './WebDialogHost';

const button = (name: string) => screen.getByRole('button', { name });

/** What a browser does with a key, and jsdom does not: Enter clicks the focused button. */
function press(key: string, { repeat = false } = {}) {
  const target = document.activeElement ?? document.body;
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
  button('Delete').focus();
  return onConfirm;
}

test('a question takes the focus to its harmless answer and gives it back', async () => {
  const onConfirm = showDeleteButton();

  press('Enter');
  await waitFor(() => expect(document.activeElement).toBe(button('Cancel')));
  press('Escape');
  await waitFor(() => expect(document.activeElement).toBe(button('Delete')));

  press('Enter');
  await waitFor(() => expect(document.activeElement).toBe(button('Cancel')));
  press('Enter');
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  expect(onConfirm).not.toHaveBeenCalled();
});

test('only the confirming button confirms, once', async () => {
  const onConfirm = showDeleteButton();
  press('Enter');
  await waitFor(() => button('Delete it').focus());
  press('Enter');
  await waitFor(() => expect(onConfirm).toHaveBeenCalledOnce());
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('notices wait for each other, and a key that is still down answers none', async () => {
  render(<WebDialogHost />);
  act(() => {
    notify('First');
    notify('Second', 'With a reason.');
  });
  await waitFor(() => expect(document.activeElement).toBe(button('Got it')));
  press('Enter', { repeat: true });
  expect(screen.getByRole('dialog', { name: 'First' })).toBeTruthy();

  press('Enter');
  await waitFor(() => screen.getByRole('dialog', { name: 'Second' }));
});
