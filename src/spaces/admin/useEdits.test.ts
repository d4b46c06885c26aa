// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useEdits } from './useEdits';

test('a form sends only edited fields, keeps them if saving fails, and shows the stored ones after saving', async () => {
  // Resolves to undefined by default, which `save` takes as a failure, so the edit must survive.
  const write = vi.fn(async (): Promise<true | undefined> => undefined);
  const { result, rerender } = renderHook((stored) => useEdits(stored, write), {
    initialProps: { name: 'Valley', topic: 'Walks' },
  });
  act(() => result.current.edit({ name: ' Hills ' }));
  await act(() => result.current.save());
  expect(write).toHaveBeenLastCalledWith({ name: ' Hills ' });
  expect(result.current.isChanged).toBe(true);

  // Only the next save succeeds. The topic is edited while it is running, so `save` must drop the
  // sent name but keep the topic.
  write.mockResolvedValueOnce(true);
  await act(async () => {
    const saving = result.current.save();
    result.current.edit({ topic: '' });
    await saving;
  });
  // The stored name comes back trimmed, and no leftover edit may hide it.
  rerender({ name: 'Hills', topic: 'Walks' });
  expect(result.current.shown).toEqual({ name: 'Hills', topic: '' });
});
