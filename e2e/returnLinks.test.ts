/*
 * Checks in a browser how a person gets into Halu through a popup, an emailed link or a link that
 * was opened while signed out. The first test makes an account in the Google popup and resets its
 * password from a second window. The second one logs a window out from the account's own phone
 * between sign-ins, to see when a kept link is followed.
 */
import { expect, test } from 'vitest';
import { spaceWith, started } from '../src/spaces/backend/hosted/actors.fixture.ts';
import { askService } from '../test/askService.ts';
import { person } from '../test/person.ts';
import { visitor } from './visitor.ts';

test('the window for signing in with Google closes by itself, and an emailed link sets a new password', async () => {
  // The random part separates this mail from those of other runs, since the mailbox is searched by
  // address below.
  const address = `asha-${crypto.randomUUID()}@halu.test`;
  const asha = await visitor('asha');
  // Start listening before the press, or a popup that opens at once would be missed. The close
  // event below needs the same order.
  const opened = asha.page.waitForEvent('popup');
  await asha.presses('Continue with Google');
  const google = await opened;
  const closed = google.waitForEvent('close');
  await google.getByLabel('Another address').fill(address);
  await google.getByRole('button', { name: 'Continue' }).click();
  await closed;
  await asha.sees('No chats yet');
  // Leave Halu, because the new password will log this window out.
  await asha.page.goto('about:blank');

  const atWork = await visitor('asha at work');
  await atWork.fillsIn('Email', address);
  // Click twice: the link in the first email must still work.
  await atWork.page.getByRole('link', { name: 'Forgot password?' }).dblclick();
  await atWork.sees('Check your inbox');
  const mailbox = await atWork.page.context().newPage();
  await mailbox.goto(`${await askService('site')}/mailbox`);
  const mail = mailbox.locator('article', { hasText: address });
  expect(await mail.textContent()).toContain('Reset your password');
  await mail.getByRole('link').click();
  await mailbox.getByRole('button', { name: 'Continue' }).dblclick();

  // The methods of the visitor act on its page, so the next steps continue in the tab that the
  // link opened.
  atWork.page = mailbox;
  await atWork.presses('Use Halu here');
  await atWork.fillsIn('Password', 'Correct-Horse-8');
  await atWork.fillsIn('Confirm password', 'Correct-Horse-8');
  await atWork.presses('Save password');
  await atWork.sees('No chats yet');
});

test('a link that was opened while signed out opens after signing in, but not again after the next sign-in', async () => {
  const [account, bela, asha] = await Promise.all([
    person('asha'),
    person('bela'),
    visitor('asha'),
  ]);
  const { code } = await spaceWith('community', await started(bela));
  const isLoggedOut = async () => {
    // Keeps only the account's own device, which ends the session in Asha's window.
    await account.phone.app.authRepository.revokeOtherDevices(account.account.deviceId);
    await asha.sees('Welcome back');
  };

  // Upper case, because the link must lead to the same person however the name is written.
  await asha.opensHalu(`/u/${bela.username.toUpperCase()}`);
  await asha.presses('Sign in');
  await asha.signsIn(account);
  await asha.sees('View profile');
  await isLoggedOut();
  await asha.signsIn(account);
  // The first sign-in used up the link to the profile, so the chats open now.
  await asha.sees('No chats yet');
  await asha.presses('Settings');
  await isLoggedOut();

  await asha.opensHalu(`/s/${code}`);
  await asha.sees('Welcome back');
  // Open Halu without the link, as the email that confirms a new account does.
  await asha.page.waitForFunction(() => localStorage.getItem('halu.kept_link'));
  await asha.opensHalu();
  await asha.signsIn(account);
  await asha.sees('Club');
  // Ignore refused requests, from which the app learned that it was logged out.
  expect(asha.errors.splice(0).filter((error) => !/40[013]/.test(error))).toEqual([]);
});
