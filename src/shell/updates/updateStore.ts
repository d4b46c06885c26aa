import { create } from 'zustand';
import { friendlyError, isDeviceFull } from '@/core/backend';
import { type Phrase, tx } from '@/i18n/phrases';
import { t } from '@/i18n/translate';
import { HttpError } from '@/platform/network/httpError';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { onForegroundChange } from '@/platform/system/appState';
import { codeUpdates } from '@/platform/system/codeUpdates';
import { type Packages, packages } from '@/platform/system/packages';
import {
  fetchPackage,
  fileOf,
  progressOnDisk,
  removeInstalledPackage,
  removePackages,
} from './packageFiles';
import { canUpdate, checkForUpdate, type Offer } from './updateCheck';

export type UpdatePhase =
  /** There is no update, or the last check has failed. */
  | 'idle'
  | 'checking'
  | 'available'
  /** Also while waiting for the next retry. */
  | 'downloading'
  | 'ready'
  /** Downloads have failed repeatedly. They are still retried. */
  | 'error'
  /** A restart loads newer code. */
  | 'web';

interface UpdateState {
  phase: UpdatePhase;
  offer: Offer | null;
  /** How much was downloaded, from 0 to 1. */
  progress: number;
  /** The last error, as a text for the person. */
  error: string | null;
  /** Whether the person has postponed installing the offered version. */
  promptClosed: boolean;
  autoDownload: boolean;
  /** When the last check since the app's start began. 0 before the first check. */
  lastChecked: number;
}

const AUTO_KEY = 'halu.update.auto';
const CHECK_INTERVAL_MS = 3 * 3600_000;
const RETRY_DELAYS_MS = [15_000, 60_000, 300_000, 1_200_000];

export const useUpdateStore = create<UpdateState>()(() => ({
  phase: 'idle',
  offer: null,
  progress: 0,
  error: null,
  promptClosed: false,
  autoDownload: true,
  lastChecked: 0,
}));
const { getState: get, setState: set } = useUpdateStore;

/**
 * Checks and downloads both change the folder with the package, so only one of them may run at a
 * time.
 */
let checking: Promise<void> | null = null;
let isDownloading = false;
let failuresInARow = 0;
let retryTimer: ReturnType<typeof setTimeout> | undefined;

/**
 * Checks for updates now, and whenever the app returns to the foreground. Returns a function that
 * stops the later checks.
 */
export function startUpdates(): () => void {
  void prepare().then(() => checkNow(true));
  return onForegroundChange((isInFront) => isInFront && checkNow());
}

async function prepare(): Promise<void> {
  set({ autoDownload: (await keyValueStore.getItem(AUTO_KEY).catch(() => null)) !== '0' });
  await removeInstalledPackage();
}

/** Never fails, because errors are stored in the state. */
export async function checkNow(force = false): Promise<void> {
  const { phase, lastChecked } = get();
  if (!canUpdate || checking || isDownloading) return;
  if (!force && Date.now() - lastChecked < CHECK_INTERVAL_MS) return;
  set({ phase: phase === 'ready' ? phase : 'checking', lastChecked: Date.now(), error: null });
  checking = check().catch((error) =>
    set(({ phase }) => ({
      phase: phase === 'checking' ? 'idle' : phase,
      error: describe(error, 'Update check failed ({{status}})'),
    })),
  );
  await checking;
  checking = null;
  const { phase: found, error, autoDownload } = get();
  if (found === 'available' && !error && autoDownload) void download();
}

async function check(): Promise<void> {
  const result = await checkForUpdate();
  if (result.kind !== 'android' || !packages) {
    await removePackages();
    return set({ phase: result.kind === 'web' ? 'web' : 'idle', offer: null, progress: 0 });
  }
  const { offer } = result;
  const progress = await progressOnDisk(packages, offer);
  const found: Partial<UpdateState> =
    progress < 1 ? { phase: 'available', progress } : await examine(packages, offer);
  set((state) => ({
    ...found,
    offer,
    promptClosed: state.promptClosed && state.offer?.version === offer.version,
  }));
}

/**
 * Checks a downloaded package. Only Halu's own packages can be installed. Others stay on the device,
 * because otherwise each check would download them again.
 */
async function examine(packages: Packages, offer: Offer): Promise<Partial<UpdateState>> {
  const isOwn = await packages.isOwn(fileOf(offer)).catch(() => false); // The next check retries.
  if (isOwn) return { phase: 'ready', progress: 1 };
  return { phase: 'available', progress: 0, error: t('updates.notGenuine') };
}

/** Never fails: it retries after growing delays. If the device is full, the next check retries. */
export async function download(): Promise<void> {
  if (checking) await checking;
  const { offer, phase } = get();
  if (!packages || !offer || phase === 'ready' || isDownloading) return;
  isDownloading = true;
  clearTimeout(retryTimer);
  set({ phase: 'downloading', error: null });
  try {
    await fetchPackage(packages, offer, (progress) => set({ progress }));
    failuresInARow = 0;
    set(await examine(packages, offer));
  } catch (error) {
    if (isDeviceFull(error)) {
      // A part of the package would take up space that the person needs. The next check retries.
      await removePackages();
      return set({ phase: 'available', progress: 0, error: friendlyError(error) });
    }
    retryTimer = setTimeout(download, RETRY_DELAYS_MS[failuresInARow] ?? RETRY_DELAYS_MS.at(-1));
    failuresInARow += 1;
    set({
      phase: failuresInARow > RETRY_DELAYS_MS.length ? 'error' : 'downloading',
      progress: offer.size ? fileOf(offer).size / offer.size : 0,
      error: describe(error, 'Download failed ({{status}})'),
    });
  } finally {
    isDownloading = false;
  }
}

/** Never fails, because errors are stored in the state. */
export async function installUpdate(): Promise<void> {
  const { phase, offer } = get();
  const tell = (fallback: Phrase) => (error: unknown) =>
    set({ error: friendlyError(error, fallback) });
  if (phase === 'web') await codeUpdates.reload().catch(tell('Could not restart'));
  else if (phase !== 'ready' || !offer) await download();
  else await packages?.openApkInstaller(fileOf(offer)).catch(tell('Could not open the installer'));
}

export const closePrompt = (): void => set({ promptClosed: true });

export async function setAutoDownload(on: boolean): Promise<void> {
  set({ autoDownload: on });
  // If this fails, the setting only applies until the next start.
  await keyValueStore.setItem(AUTO_KEY, on ? '1' : '0').catch(() => {});
  if (on && get().phase === 'available') await download();
}

const describe = (error: unknown, refusal: Phrase): string =>
  error instanceof HttpError ? tx(refusal, { status: error.status }) : friendlyError(error);
