/*
 * Compares the user ids in the auth store: two sign-ups differ, and one account keeps its id after
 * a restart and on a second device.
 */
import { expect, test } from 'vitest';
import { person } from './person';

test('people have their own accounts, which survive restarts and work on new devices', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const id = asha.id;
  expect(id).not.toBe(bela.id);
  await asha.restarts();
  expect(asha.id).toBe(id);
  const tablet = await asha.addsDevice();
  expect(tablet.app.useAuthStore.getState().user?.id).toBe(id);
});
