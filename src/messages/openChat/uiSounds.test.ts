/*
 * Runs playUiSound against a mocked playSound, passing times by hand so that no test has to wait.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { playSound } from '@/platform/media/sounds';
import { useAppearance } from '@/theme/appearanceStore';
import { playUiSound } from './uiSounds';

vi.mock('@/platform/media/sounds', () => ({ playSound: vi.fn(async () => {}) }));

const played = () => vi.mocked(playSound).mock.calls.map(([sound]) => sound);
let now = Date.now();

beforeEach(() => {
  vi.mocked(playSound).mockClear();
  // The last played time outlives a test, so each one starts beyond the 120 ms spacing.
  now += 1000;
});

test('sounds that would overlap are skipped', () => {
  playUiSound('send', now);
  playUiSound('receive', now + 119);
  // The skipped call at 119 did not restart the spacing, which still counts from the first sound.
  playUiSound('receive', now + 120);
  expect(played()).toEqual(['send', 'receive']);
});

test('no sound is played in the background, or when sounds are turned off', () => {
  thisDevice.foreground.isOn = false;
  playUiSound('send', now);
  thisDevice.foreground.isOn = true;
  useAppearance.getState().setUiSounds(false);
  playUiSound('send', now);
  expect(played()).toEqual([]);

  useAppearance.getState().setUiSounds(true);
  // The same time still plays, because refused calls leave the last played time unchanged.
  playUiSound('send', now);
  expect(played()).toEqual(['send']);
});
