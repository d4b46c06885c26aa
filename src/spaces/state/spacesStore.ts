import { create } from 'zustand';
import { accountActions } from './accountActions';
import { forgetOpenedFiles } from './files/attachmentFiles';
import { messageActions } from './messageActions';
import { type MessagePage, NO_PAGE } from './messagePage';
import { spaceActions } from './spaceActions';
import { SIGNED_OUT } from './spacesState';
import type { SpacesStore } from './storeShape';
import { toastActions } from './toastActions';
import { voiceActions } from './voiceActions';

/** The state that the screens of spaces show, and the actions that they can start. */
export const useSpacesStore = create<SpacesStore>()((_set, _get, store) => ({
  ...SIGNED_OUT,
  ...accountActions(store),
  ...spaceActions(store),
  ...messageActions(store),
  ...toastActions(store),
  ...voiceActions(store),
}));

/**
 * Deletes the decrypted files of every message that is removed, also after it was deleted while
 * offline.
 */
useSpacesStore.subscribe(({ messages }, before) => {
  if (messages === before.messages) return;
  for (const [channelId, page] of Object.entries(before.messages)) {
    if (messages[channelId] === page) continue;
    const left = new Set(urlsIn(messages[channelId]));
    const gone = new Set(urlsIn(page).filter((url) => !left.has(url)));
    if (gone.size > 0) forgetOpenedFiles((url) => gone.has(url));
  }
});

const urlsIn = (page: MessagePage = NO_PAGE): string[] =>
  page.items.flatMap(({ attachments }) => attachments.map(({ url }) => url));
