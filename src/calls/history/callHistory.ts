import { create } from 'zustand';
import { currentSession, isSignedIn } from '@/core/auth/session';
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import { databaseService } from '@/core/storage/databaseService';
import { storeWriter } from '@/core/storeWriter';
import { callRepository } from '../callRepository';

const SHOWN = 50;
const COMPARED = 200;

/** The newest calls in this device's history. Null until they are loaded. */
export const useCallHistory = create<{ entries: CallLogEntry[] | null }>()(() => ({
  entries: null,
}));

const beginWriting = storeWriter(useCallHistory);

export async function loadCallHistory(): Promise<void> {
  if (!currentSession()) return;
  const write = beginWriting('entries');
  const entries = await databaseService.getCallLogs(SHOWN);
  write(() => ({ entries }));
}

export async function logCall(entry: CallLogEntry): Promise<void> {
  await databaseService.addCallLog(entry);
  await loadCallHistory();
}

/** Returns whether the call is in this device's history, which means that it is over here. */
export async function isLogged(callId: string): Promise<boolean> {
  return (await databaseService.getCallLogs(SHOWN)).some(({ id }) => id === callId);
}

/** Adds calls to the history that were made on another device or while this one was off. */
export async function syncCallHistory(userId: string, isSeen: (callId: string) => boolean) {
  const finished = await callRepository.listFinished(userId);
  if (finished.length === 0 || !isSignedIn(userId)) return;
  const logged = new Set((await databaseService.getCallLogs(COMPARED)).map(({ id }) => id));
  const missing = finished.filter(({ id }) => !logged.has(id) && !isSeen(id));
  for (const entry of missing) if (isSignedIn(userId)) await databaseService.addCallLog(entry);
  if (missing.length > 0) await loadCallHistory();
}
