// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useKeepAwake } from './keepAwake';

test('a browser keeps the screen on again when the person returns to the page, until the work ends', async () => {
  const locks = new Set<object>();
  const request = async () => {
    const lock = { release: async () => void locks.delete(lock) };
    locks.add(lock);
    return lock;
  };
  vi.stubGlobal('navigator', { wakeLock: { request } });
  const showPage = (isShown: boolean) => {
    // Browsers release all locks of a hidden page.
    if (!isShown) locks.clear();
    for (const tell of thisDevice.foreground.listeners) tell(isShown);
  };

  const { rerender } = renderHook(useKeepAwake, { initialProps: true });
  expect(locks.size).toBe(1);
  showPage(false);
  expect(locks.size).toBe(0);
  showPage(true);
  expect(locks.size).toBe(1);
  rerender(false);
  await expect.poll(() => locks.size).toBe(0);
});
