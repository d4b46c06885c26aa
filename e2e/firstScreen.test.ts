import { expect, onTestFinished, test } from 'vitest';
import { signUp } from './benchSteps.ts';
import { isOfTheApp, MOST_BYTES, openFirstScreen, untilFetchedAhead } from './firstScreen.ts';
import { browser, phone, site, visitor } from './visitor.ts';

test('the first screen loads little, and the code for signing in is fetched while the person types', async () => {
  const context = await browser.newContext({ locale: 'en-GB', ...phone });
  onTestFinished(() => context.close());
  const page = await context.newPage();

  const { bytes, sources, early, requests } = await openFirstScreen(page, site);
  expect(sources).toContain('/src/shell/auth/LoginScreen.tsx');
  expect(early).toEqual([]);
  expect(bytes).toBeLessThanOrEqual(MOST_BYTES);

  await untilFetchedAhead(page);
  requests.length = 0;
  await signUp(page, `first_${Date.now()}`);
  expect(requests.filter(isOfTheApp).map((request) => request.url())).toEqual([]);
});

test('a screen that is first opened offline shows an error, and loads after reconnecting', async () => {
  const asha = await visitor('Asha');
  await asha.signsUp();
  await untilFetchedAhead(asha.page);
  await asha.page.context().setOffline(true);

  await asha.presses('New group');
  await asha.sees('No connection. Check your internet and try again.');
  await asha.presses('Retry');
  await asha.presses('Back');
  await asha.presses('New group');
  await asha.sees('No connection. Check your internet and try again.');

  await asha.page.context().setOffline(false);
  await asha.sees('Pick at least one person to start the group.');
  const others = asha.errors.splice(0).filter((error) => !error.includes('INTERNET_DISCONNECTED'));
  expect(others).toEqual([]);
});

test('the chats open even if requests fail while Halu starts', async () => {
  const asha = await visitor('Asha');
  await asha.signsUp();
  await asha.page.context().route(/libsodium/, (route) => route.abort(), { times: 3 });
  await asha.opensHalu();
  await asha.sees('No chats yet');
  expect(asha.errors.splice(0).filter((error) => !error.includes('ERR_FAILED'))).toEqual([]);
});

test('a tab whose files a new version has replaced offers to reload', async () => {
  const asha = await visitor('Asha');
  await asha.signsUp();
  await untilFetchedAhead(asha.page);
  await asha.page.route(/_expo/, (route) => route.fulfill({ status: 404 }));
  await asha.presses('New group');
  await asha.sees('Reload to get the latest version.');
  await asha.page.unroute(/_expo/);
  await asha.presses('New version · Reload');
  await asha.sees('Pick at least one person to start the group.');
  expect(asha.errors.splice(0).filter((error) => !error.includes('404'))).toEqual([]);
});

test('a letter that is missing in the reduced fonts is shown with the full font', async () => {
  const asha = await visitor('Asha');
  await asha.sees('Welcome back');
  const whole = asha.page.waitForResponse(/Geist_\w+\.\w+\.ttf$/);
  await asha.fillsIn('Email', 'Łucja');
  expect((await whole).ok()).toBe(true);
});
