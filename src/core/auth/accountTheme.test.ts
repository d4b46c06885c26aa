/*
 * Plays one story through two accounts and three devices, to check which theme wins: one chosen on
 * the device but not sent yet, or the one stored in the account. The steps build on each other,
 * and polling is needed because themes are sent and applied in the background.
 */
import { expect, test } from 'vitest';
import type { Device } from '../../../test/device';
import { offline, online } from '../../../test/network';
import { person } from '../../../test/person';

test("a theme chosen offline is sent later, otherwise the account's theme applies", async () => {
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  const { phone } = asha;
  const choices = ({ app }: Device) => app.useAppearance.getState();
  const ofAccount = async ({ app }: Device) =>
    (await app.supabase.auth.getUser()).data.user?.user_metadata.halu_theme;
  choices(phone).setTheme('dark');
  await expect.poll(() => ofAccount(phone)).toBe('dark');

  phone.setNetwork(offline);
  choices(phone).setTheme('vice');
  // Restarting while still offline shows that the unsent choice outlasts the running app.
  await asha.restarts();
  phone.setNetwork(online);
  await asha.restarts();
  await expect.poll(() => ofAccount(phone)).toBe('vice');
  expect(choices(phone).theme).toBe('vice');

  const tablet = await asha.addsDevice();
  await expect.poll(() => choices(tablet).theme).toBe('vice');
  choices(tablet).setTheme('light');
  await expect.poll(() => ofAccount(tablet)).toBe('light');
  // The phone has nothing unsent now, so at its next start it takes the tablet's choice from the
  // account.
  await asha.restarts();
  await expect.poll(() => choices(phone).theme).toBe('light');

  // The next person on the phone neither gets nor sends what Asha has chosen.
  choices(bela.phone).setTheme('midnight');
  await expect.poll(() => ofAccount(bela.phone)).toBe('midnight');
  phone.setNetwork(offline);
  // This choice stays unsent when Asha signs out, and must wait for her without reaching Bela's
  // account.
  choices(phone).setTheme('dark');
  await asha.account.logout();
  phone.setNetwork(online);
  await asha.account.login(bela.email, bela.password);
  await expect.poll(() => choices(phone).theme).toBe('midnight');
  expect(await ofAccount(phone)).toBe('midnight');
  await asha.account.logout();
  await asha.account.login(asha.email, asha.password);
  // Asha's unsent choice comes back with her sign-in and replaces "light" in her account.
  await expect.poll(() => ofAccount(phone)).toBe('dark');
  expect(choices(phone).theme).toBe('dark');
});
