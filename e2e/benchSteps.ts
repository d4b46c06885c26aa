import type { Page } from 'playwright-core';
import { PASSWORD } from './accountSteps.ts';

/** Creates an account. Ends in the empty list of chats. */
export async function signUp(page: Page, username: string) {
  await page.getByText('Create an account').click();
  const entries = {
    'Display name': 'Owner',
    Username: username,
    Email: `${username}@halu.test`,
    Password: PASSWORD,
    'Confirm password': PASSWORD,
  };
  for (const [label, text] of Object.entries(entries)) await shown(page, label).fill(text);
  await shown(page, 'Create account').click();
  await page.getByText('No chats yet').waitFor();
}

export const shown = (page: Page, label: string) =>
  page.getByLabel(label, { exact: true }).filter({ visible: true });
