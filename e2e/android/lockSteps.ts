import { expect } from 'vitest';
import type { Phone } from './phone.ts';

export const LOCK_SCREEN = [
  'Halu is locked',
  'Unlock with your fingerprint to continue.',
  'Unlock',
  'Unlock',
];

export async function turnsLockOn(phone: Phone) {
  await phone.presses('Settings');
  await phone.presses('App lock');
  await phone.presses('Lock with fingerprint');
  await answersPrompt(phone, true);
  await phone.sees('After 5 minutes');
}

/**
 * Leaves Halu for this time and returns. With `clockSetByMs`, somebody also changes the phone's
 * clock.
 */
export function isAway(phone: Phone, forMs: number, clockSetByMs = 0) {
  phone.hasHaluInFront(false);
  phone.system.sleptMs += forMs;
  phone.system.clockAheadMs += forMs + clockSetByMs;
  phone.hasHaluInFront(true);
}

export async function answersPrompt({ system }: Phone, isOwner: boolean) {
  await expect.poll(() => system.prompt).not.toBeNull();
  system.prompt?.answer(isOwner);
  await expect.poll(() => system.prompt).toBeNull();
}
