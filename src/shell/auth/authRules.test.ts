import { expect, test } from 'vitest';
import { checkSignIn, checkSignUp, passwordStrength } from './authRules';

test.each([
  [' a@b.c ', '      ', undefined, undefined],
  ['', '', 'auth.errEmailRequired', 'auth.errPasswordRequired'],
  ['a@b', '12345', 'auth.errEmailInvalid', 'auth.errPasswordShort'],
])(
  'signing in as "%s" with the password "%s" reports the invalid fields',
  (entry, secret, email, password) => {
    const problems = checkSignIn(entry, secret);
    expect([problems.email?.text, problems.password?.text]).toEqual([email, password]);
  },
);

const ASHA = {
  displayName: 'A'.repeat(64),
  username: ' Asha_1 ',
  email: 'asha@halu.example',
  password: '        ',
  confirmation: '        ',
};

test.each([
  [{}, {}],
  [{ displayName: ' ' }, { displayName: { text: 'auth.errNameRequired' } }],
  [{ displayName: 'A'.repeat(65) }, { displayName: { text: 'auth.errNameLong', count: 64 } }],
  [{ username: 'a-' }, { username: { text: 'auth.errUsernameLength' } }],
  [{ username: 'a-b' }, { username: { text: 'auth.errUsernameChars' } }],
  [{ username: 'அஷா' }, { username: { text: 'auth.errUsernameChars' } }],
  [{ confirmation: '         ' }, { confirmation: { text: 'auth.errConfirmMismatch' } }],
  [
    { password: 'short', confirmation: 'short' },
    { password: { text: 'auth.errNewPasswordShort', count: 8 } },
  ],
])('signing up with %o reports the invalid fields', (change, problems) => {
  expect(checkSignUp({ ...ASHA, ...change })).toEqual(problems);
});

test.each([
  ['abc', 0],
  ['abcdefgh', 1],
  ['Abcdefgh', 2],
  ['Abcdefg1!0', 3],
  ['Abcdefgh1!00', 4],
])('the password "%s" has the strength %i', (password, score) => {
  expect(passwordStrength(password)).toBe(score);
});
