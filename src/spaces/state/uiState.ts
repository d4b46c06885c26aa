/*
 * Keeps a part of the spaces state on the device as JSON, under a key per person, so that accounts
 * sharing a device don't mix. Loading fills in absent fields.
 */
import { keyValueStore } from '@/platform/storage/keyValueStore';
import type { SpacesState, SpacesUiState } from './spacesState';

// Errors are ignored, because losing this state is not worth a message to the person.

const keyOf = (userId: string) => `halu_spaces_ui_v1.${userId}`;

export async function loadUiState(userId: string): Promise<Partial<SpacesUiState>> {
  try {
    const text = await keyValueStore.getItem(keyOf(userId));
    const { lastChannel, collapsed, activeSpaceId } = JSON.parse(text ?? '{}');
    return {
      lastChannel: lastChannel ?? {},
      collapsed: collapsed ?? {},
      activeSpaceId: activeSpaceId ?? null,
    };
  } catch {
    // Storage that can't be read or parsed gives no fields at all, not empty ones.
    return {};
  }
}

export function saveUiState({ me, lastChannel, collapsed, activeSpaceId }: SpacesState): void {
  if (!me) return;
  const text = JSON.stringify({ lastChannel, collapsed, activeSpaceId });
  keyValueStore.setItem(keyOf(me.id), text).catch(() => {});
}
