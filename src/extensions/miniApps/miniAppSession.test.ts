/*
 * Feeds made-up clock times to sendData to test both limits of a session.
 */
import { expect, test } from 'vitest';
import { Device } from '../../../test/device';

test('a mini app can send data once a second, and 50 times in total', async () => {
  const { app } = new Device();
  app.useAuthStore.getState().loginAsDemo();
  const session = new app.MiniAppSession();
  const sendsAt = async (ms: number) => (await session.sendData('chat', '1', 1e12 + ms)).ok;

  expect(await Promise.all([0, 0, 999, 1000].map(sendsAt))).toEqual([true, false, false, true]);
  // Two sends have passed by now, so 48 of these 58 tries succeed before the total limit stops the
  // rest.
  for (let second = 2; second < 60; second++) await sendsAt(second * 1000);
  expect(await app.databaseService.getMessagesByType('bot_data')).toHaveLength(50);
});
