import { playSound, type Sound } from '@/platform/media/sounds';
import { isInForeground } from '@/platform/system/appState';
import { useAppearance } from '@/theme/appearanceStore';

const VOLUME = 0.5;
/** Sounds that follow sooner would overlap, so they are skipped. */
const SPACING_MS = 120;

let lastPlayedAt = 0;

export function playUiSound(kind: Sound, now = Date.now()): void {
  if (!useAppearance.getState().uiSounds || !isInForeground()) return;
  if (now - lastPlayedAt < SPACING_MS) return;
  lastPlayedAt = now;
  // Browsers play no sound before the first click.
  playSound(kind, VOLUME).catch(() => {});
}
