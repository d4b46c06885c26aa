import { create } from 'zustand';
import { accountActions } from './accountActions';
import { messageActions } from './messageActions';
import { spaceActions } from './spaceActions';
import { SIGNED_OUT } from './spacesState';
import type { SpacesStore } from './storeShape';
import { toastActions } from './toastActions';
import { voiceActions } from './voiceActions';

/** All that the screens of spaces show, and all that they can start. */
export const useSpacesStore = create<SpacesStore>()((_set, _get, store) => ({
  ...SIGNED_OUT,
  ...accountActions(store),
  ...spaceActions(store),
  ...messageActions(store),
  ...toastActions(store),
  ...voiceActions(store),
}));
