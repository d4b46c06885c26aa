// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { expect, test, vi } from 'vitest';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { messageWith } from '@/messages/message.fixture';
import { clockTime } from '../timeTexts';
import { Bubble } from './Bubble';

// Attachments contain media players, which need a real browser.
vi.mock('./Attachment', () => ({ hasAttachment: () => false }));

/**
 * Renders a bubble with spies for its callbacks, by default a message from somebody else in a
 * group. `props` are spread last, so a test can show a status that differs from the stored one.
 * Each call adds another bubble to the page, so a test that calls it twice needs `cleanup` in
 * between, or `getByRole` would find two articles and throw.
 */
function show(changes: Partial<MessageRecord>, props: Partial<ComponentProps<typeof Bubble>> = {}) {
  const message = messageWith({ isOwn: false, senderName: 'Ann Lee', ...changes });
  const actions = { onLongPress: vi.fn(), onRetry: vi.fn(), onToggleSelect: vi.fn() };
  render(
    <Bubble
      message={message}
      status={message.status}
      isGroup
      firstOfRun
      lastOfRun
      {...actions}
      {...props}
    />,
  );
  return { message, time: clockTime(message.createdAt), ...actions };
}

test('screen readers read the sender, text and time of a message', () => {
  const { time } = show({ content: 'hello', editedAt: '2026-03-01T10:01:00Z' });
  screen.getByRole('article', { name: `Ann Lee, hello, ${time}, edited` });
  cleanup();
  // The label has the notice in place of the text once a message is deleted.
  show({ revokedAt: '2026-03-01T10:01:00Z', isOwn: true });
  screen.getByRole('article', { name: `You, You deleted this message, ${time}` });
});

test.for([
  ['sent', ''],
  ['delivered', ', Delivered'],
  ['read', ', Read'],
] as const)(
  'the spoken label of an own message that is %s ends with its time and "%s"',
  ([status, words]) => {
    // The status is passed as a prop and not in the record, because the label has to follow the
    // status that is shown.
    const { time } = show({ content: 'hello', isOwn: true }, { status });
    screen.getByRole('article', { name: `You, hello, ${time}${words}` });
  },
);

test('a click retries an unsent message; Enter, a right click and screen readers open the options', () => {
  const failed = show({ isOwn: true, status: 'failed' });
  // A failed message is retried whatever kind of click it gets, so this one needs no `detail`.
  fireEvent.click(screen.getByRole('article'));
  expect(failed.onRetry).toHaveBeenCalledWith(failed.message);
  cleanup();

  const { message, onLongPress, onRetry } = show({});
  const bubble = screen.getByRole('article');
  // A `detail` of 1 marks a click by a pointer, which must do nothing here. Clicks from a script,
  // such as `bubble.click()` below, have 0.
  fireEvent.click(bubble, { detail: 1 });
  expect(onLongPress).not.toHaveBeenCalled();
  fireEvent.keyDown(bubble, { key: 'Enter' });
  fireEvent.keyUp(bubble, { key: 'Enter' });
  fireEvent.contextMenu(bubble);
  // Screen readers click without a pointer.
  bubble.click();
  // Exactly one call each for Enter, the right click and the click without a pointer; key down and
  // key up together must not open the options twice.
  expect(onLongPress.mock.calls).toEqual([[message], [message], [message]]);
  expect(onRetry).not.toHaveBeenCalled();
});

test('while messages are being selected, the whole row is one check box', () => {
  const { message, onToggleSelect } = show({}, { selecting: true, selected: true });
  const box = screen.getByRole('checkbox', { checked: true });
  fireEvent.click(box);
  expect(onToggleSelect).toHaveBeenCalledWith(message);
  // The bubble is still rendered, but `aria-hidden` takes it out of the roles that a query finds.
  expect(screen.queryByRole('article')).toBeNull();
});

test('equal reactions share a chip, and the chips are in the order of their first reactions', () => {
  // The third reaction joins the first chip, which keeps its place in front. A chip with a single
  // reaction has no number in its label.
  const reactions = ['👍', '❤️', '👍'].map((emoji, i) => ({ userId: `${i}`, emoji }));
  const onQuickReact = vi.fn();
  const { message } = show({ reactions }, { onQuickReact });
  const chips = screen.getAllByRole('button');
  expect(chips.map((chip) => chip.getAttribute('aria-label'))).toEqual(['👍 2', '❤️']);
  fireEvent.click(screen.getByRole('button', { name: '❤️' }));
  expect(onQuickReact).toHaveBeenCalledWith(message, '❤️');
});
