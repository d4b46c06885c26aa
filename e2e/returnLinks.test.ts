import { expect, test } from 'vitest';
import { askService } from '../test/askService.ts';
import { visitor } from './visitor.ts';

test('Google signs in from a window that closes by itself; a mailed link, opened beside Halu, sets a password', async () => {
  const address = `asha-${crypto.randomUUID()}@halu.test`;
  const asha = await visitor('asha');
  const opened = asha.page.waitForEvent('popup');
  await asha.presses('Continue with Google');
  const google = await opened;
  const closed = google.waitForEvent('close');
  await google.getByLabel('Another address').fill(address);
  await google.getByRole('button', { name: 'Continue' }).click();
  await closed;
  await asha.sees('No chats yet');

  const atWork = await visitor('asha at work');
  await atWork.fillsIn('Email', address);
  await atWork.presses('Forgot password?');
  await atWork.sees('Check your inbox');
  const mailbox = await atWork.page.context().newPage();
  await mailbox.goto(`${await askService('site')}/mailbox`);
  const mail = mailbox.locator('article', { hasText: address });
  expect(await mail.textContent()).toContain('Reset your password');
  await mail.getByRole('link').click();

  atWork.page = mailbox;
  await atWork.presses('Use Halu here');
  await atWork.fillsIn('Password', 'Correct-Horse-8');
  await atWork.fillsIn('Confirm password', 'Correct-Horse-8');
  await atWork.presses('Save password');
  await atWork.sees('No chats yet');
});
