import { setTimeout as sleep } from 'node:timers/promises';
import { onServer } from '../test/sharedDatabase.ts';

/** A person who uses the app, in a browser or on a phone. */
interface User {
  sees(text: string): Promise<void>;
  presses(label: string): Promise<void>;
  fillsIn(label: string, text: string): Promise<void>;
}

export interface Account {
  username: string;
  email: string;
  password: string;
}

export const PASSWORD = 'Correct-Horse-7';
const PATIENCE_MS = 60_000;

/** Creates an account, and waits until its keys are published, so that others can write to it. */
export async function signUp(user: User & { name: string; username: string }) {
  await user.presses('Create an account');
  await user.fillsIn('Display name', user.name);
  await user.fillsIn('Username', user.username);
  await user.fillsIn('Email', `${user.username}@halu.test`);
  await user.fillsIn('Password', PASSWORD);
  await user.fillsIn('Confirm password', PASSWORD);
  await user.presses('Create account');
  await user.sees('No chats yet');
  await untilPublished(user.username, 1);
}

/**
 * Signs in on another device, and waits until its keys are published, so that others can write to
 * it.
 */
export async function signIn(user: User, { username, email, password }: Account) {
  const before = await countPublished(username);
  await user.fillsIn('Email', email);
  await user.fillsIn('Password', password);
  await user.presses('Sign in');
  await untilPublished(username, before + 1);
}

/** Waits until this many devices have published their keys. A new one shows its chats earlier. */
export async function untilPublished(username: string, devices: number) {
  const end = Date.now() + PATIENCE_MS;
  while ((await countPublished(username)) < devices) {
    if (Date.now() > end) throw new Error(`The new device of ${username} publishes no keys.`);
    await sleep(150);
  }
}

const countPublished = (username: string) =>
  onServer(async (query) => {
    const devices = await query(
      `select from public.profiles profile
       join public.devices device on device.user_id = profile.id
       join public.device_keys key on key.device_id = device.id
       where username = lower($1) and signed_prekey is not null`,
      [username],
    );
    return devices.length;
  });
