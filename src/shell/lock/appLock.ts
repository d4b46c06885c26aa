import { tx } from '@/i18n/phrases';
import { callHolds, whenCallTakes } from '@/platform/media/callHold';
import { isInForeground, onForegroundChange } from '@/platform/system/appState';
import { type Cover, useCover } from '@/platform/system/cover';
import { deviceLock } from '@/platform/system/deviceLock';
import { allowScreenCapture, preventScreenCapture } from '@/platform/system/screenCapture';
import { steadyNow } from '@/platform/system/steadyClock';
import { shouldLock } from './appLockRules';
import { useAppLockStore } from './appLockStore';
import { authenticate } from './appLockSupport';

let backgroundedAt: number | null = null;
/** The prompt itself can take the app out of the front and back: that locks nothing. */
let isAuthenticating = false;
/** The prompt opens by itself once each time the app locks, when it is in front; not over a call. */
let owesPrompt = false;

/** Once, before anything is drawn: an app with a lock starts locked. */
export async function startAppLock(): Promise<void> {
  await useAppLockStore.persist.rehydrate();
  useAppLockStore.subscribe(({ enabled }, before) => {
    if (enabled === before.enabled) return;
    hideFromRecentApps(enabled);
    if (!enabled) coverWith(null);
  });
  // The prompt would lie over the buttons of a call that rings.
  whenCallTakes('speaker', () => isAuthenticating && deviceLock?.cancel());
  onForegroundChange((isInFront) => {
    if (isAuthenticating) return;
    if (isInFront) comeBack();
    else leave();
  });

  if (!useAppLockStore.getState().enabled) return;
  hideFromRecentApps(true);
  lock();
}

export async function unlock(): Promise<void> {
  if (isAuthenticating) return;
  isAuthenticating = true;
  const isOwner = await authenticate(tx('Unlock Halu'));
  isAuthenticating = false;
  if (!isOwner) return;
  backgroundedAt = null;
  coverWith(null);
}

function leave(): void {
  if (!useAppLockStore.getState().enabled) return;
  backgroundedAt ??= steadyNow();
  if (!isLocked()) coverWith('blank');
}

function comeBack(): void {
  const isDue = shouldLock({ ...useAppLockStore.getState(), backgroundedAt, now: steadyNow() });
  backgroundedAt = null;
  if (isLocked()) promptIfOwed();
  else if (isDue) lock();
  else coverWith(null);
}

function lock(): void {
  coverWith('lock');
  owesPrompt = true;
  promptIfOwed();
}

function promptIfOwed(): void {
  if (!owesPrompt || !isInForeground()) return;
  owesPrompt = false;
  if (!callHolds('speaker')) void unlock();
}

/**
 * Android takes its picture for the recent apps before a cover can be drawn. A window that allows
 * no screenshots gives it none.
 */
function hideFromRecentApps(isHidden: boolean): void {
  const changing = isHidden ? preventScreenCapture('app-lock') : allowScreenCapture('app-lock');
  changing.catch((error) => console.warn('[AppLock] recent apps not told:', error));
}

const isLocked = () => useCover.getState().cover === 'lock';
const coverWith = (cover: Cover) => useCover.setState({ cover });
