// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { BottomItem, RailItem } from './TabItem';

test('a tab shows "99+" but is labelled with the exact number, and the rail shows a dot', () => {
  const item = { name: 'chats', focused: true, onPress: () => {}, badge: 150 } as const;
  render(<BottomItem {...item} />);
  expect(screen.getByRole('tab', { name: 'Chats, 150 unread' }).textContent).toBe('99+Chats');
  cleanup();
  render(<RailItem {...item} />);
  expect(screen.getByRole('tab', { name: 'Chats, 150 unread' }).textContent).toBe('');
});
