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
/** The system's prompt can send the app to the background and back. That must not lock it. */
let isAuthenticating = false;
/**
 * Whether the prompt still has to open by itself. It does so once after each locking, when the app
 * is in the foreground, but not during a call.
 */
let owesPrompt = false;

/** Called once, before anything is shown. If the app lock is on, the app starts locked. */
export async function startAppLock(): Promise<void> {
  await useAppLockStore.persist.rehydrate();
  useAppLockStore.subscribe(({ enabled }, before) => {
    if (enabled === before.enabled) return;
    hideFromRecentApps(enabled);
    if (!enabled) coverWith(null);
  });
  // The prompt would cover the buttons of a ringing call.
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
 * Hides the app's content in the list of recent apps. Android takes a screenshot for that list
 * before a cover can be drawn, but not of a window that blocks screenshots.
 */
function hideFromRecentApps(isHidden: boolean): void {
  const changing = isHidden ? preventScreenCapture('app-lock') : allowScreenCapture('app-lock');
  changing.catch((error) =>
    console.warn('[AppLock] could not change screenshot protection:', error),
  );
}

const isLocked = () => useCover.getState().cover === 'lock';
const coverWith = (cover: Cover) => useCover.setState({ cover });
