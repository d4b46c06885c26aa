// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { confirmPage } from '../scripts/confirmPage.ts';

const { origin } = window.location;
document.documentElement.innerHTML = confirmPage('https://backend.test/');
// @ts-expect-error It is a script for browsers, without types.
await import('../public/confirm/confirm.js');

/** Opens the page as a mailed link does, and returns the address that its button leads to. */
function linkBehind(redirect_to: string): URL {
  const link = { token: 'pkce_1', type: 'recovery', redirect_to };
  window.location.hash = String(new URLSearchParams(link));
  dispatchEvent(new Event('pageshow'));
  const [form] = document.forms;
  if (!form) throw new Error('The page has no form.');
  const address = new URL(form.action);
  for (const [name, value] of new FormData(form)) address.searchParams.set(name, String(value));
  return address;
}

test('the button on the confirmation page opens the link at our backend', () => {
  expect(linkBehind('halu://auth-callback').href).toBe(
    'https://backend.test/auth/v1/verify?token=pkce_1&type=recovery&redirect_to=halu%3A%2F%2Fauth-callback',
  );
});

test.each([
  ['halu://auth-callback', 'halu://auth-callback'],
  [`${origin}/auth-callback`, `${origin}/auth-callback`],
  // Without a return address, the service inserts the site's own address.
  [origin, `${origin}/`],
  // The remaining addresses were not requested by our app.
  ['halu://elsewhere', 'halu://auth-callback'],
  ['http://127.0.0.1:8080/', `${origin}/auth-callback`],
  [`${origin}@elsewhere.test/`, `${origin}/auth-callback`],
  [origin.replace('http', 'https'), `${origin}/auth-callback`],
  ['javascript:alert(1)', `${origin}/auth-callback`],
  ['', `${origin}/auth-callback`],
])('a mail that was requested with the return address "%s" leads back to %s', (asked, back) => {
  expect(linkBehind(asked).searchParams.get('redirect_to')).toBe(back);
});

test('clicking the button twice opens the link only once', () => {
  linkBehind('');
  const button = document.querySelector('button');
  expect(button?.disabled).toBe(false);
  document.forms[0]?.dispatchEvent(new Event('submit'));
  expect(button?.disabled).toBe(true);
});
