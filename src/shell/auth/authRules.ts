import { cleanName } from '@/core/cleanName';
import type { TextKey } from '@/i18n/translate';

/** A problem with an entry, as a text for the person. */
export interface Problem {
  text: TextKey;
  count?: number;
}

export type Problems<Field extends string> = Partial<Record<Field, Problem>>;

export const hasProblems = (problems: Problems<string>): boolean =>
  Object.values(problems).some(Boolean);

export const isEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim());

export const checkSignIn = (email: string, password: string): Problems<'email' | 'password'> => ({
  email: emailProblem(email),
  password: passwordProblem(password),
});

export interface SignUpEntries {
  displayName: string;
  username: string;
  email: string;
  password: string;
  confirmation: string;
}

export const checkSignUp = (entries: SignUpEntries): Problems<keyof SignUpEntries> => ({
  displayName: displayNameProblem(cleanName(entries.displayName)),
  username: usernameProblem(entries.username.trim()),
  email: emailProblem(entries.email),
  ...checkNewPassword(entries.password, entries.confirmation),
});

export const checkNewPassword = (
  password: string,
  confirmation: string,
): Problems<'password' | 'confirmation'> => ({
  password: newPasswordProblem(password),
  confirmation: confirmationProblem(password, confirmation),
});

/** Rates a password from 0 to 4. Only used as a hint. */
export function passwordStrength(password: string): number {
  const signs = [
    password.length >= 8,
    password.length >= 12,
    /[A-Z]/.test(password) && /[a-z]/.test(password),
    /\d/.test(password) && /[^A-Za-z\d]/.test(password),
  ];
  return signs.filter(Boolean).length;
}

function emailProblem(email: string): Problem | undefined {
  if (email.trim() === '') return { text: 'auth.errEmailRequired' };
  if (!isEmail(email)) return { text: 'auth.errEmailInvalid' };
}

function passwordProblem(password: string): Problem | undefined {
  if (password === '') return { text: 'auth.errPasswordRequired' };
  if (password.length < 6) return { text: 'auth.errPasswordShort', count: 6 };
}

function displayNameProblem(name: string): Problem | undefined {
  if (name === '') return { text: 'auth.errNameRequired' };
  if (name.length > 64) return { text: 'auth.errNameLong', count: 64 };
}

function usernameProblem(name: string): Problem | undefined {
  if (name === '') return { text: 'auth.errUsernameRequired' };
  if (name.length < 3 || name.length > 30) return { text: 'auth.errUsernameLength' };
  if (/\W/.test(name)) return { text: 'auth.errUsernameChars' };
}

function newPasswordProblem(password: string): Problem | undefined {
  if (password === '') return { text: 'auth.errNewPasswordRequired' };
  if (password.length < 8) return { text: 'auth.errNewPasswordShort', count: 8 };
}

function confirmationProblem(password: string, confirmation: string): Problem | undefined {
  if (confirmation === '') return { text: 'auth.errConfirmRequired' };
  if (confirmation !== password) return { text: 'auth.errConfirmMismatch' };
}
