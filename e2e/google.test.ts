import { test } from 'vitest';
import { visitor } from './visitor.ts';

test('somebody signs in with Google, in a window that closes by itself', async () => {
  const asha = await visitor('asha');
  const opened = asha.page.waitForEvent('popup');
  await asha.presses('Continue with Google');
  const google = await opened;
  const closed = google.waitForEvent('close');
  await google.getByLabel('Another address').fill(`asha-${crypto.randomUUID()}@halu.test`);
  await google.getByRole('button', { name: 'Continue' }).click();
  await closed;
  await asha.sees('No chats yet');
});
