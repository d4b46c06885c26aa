import { coalesced } from '@/core/coalesced';
import { userChannel } from '@/core/userChannel';
import { onGroupChange } from '../groupTopic';
import { useCommunitiesStore } from './communitiesStore';

/** Keeps an open community up to date. Gives the function that ends it. */
export function watchCommunity(id: string, announcementsId: string): () => void {
  const reload = coalesced(() => useCommunitiesStore.getState().open(id).catch(warn));
  const endings = [
    // Its members, their roles, its name and its photo.
    onGroupChange(announcementsId, reload),
    // The person was let into one of its groups, or removed.
    userChannel.on('chats.changed', reload),
  ];
  return () => {
    for (const end of endings) end();
  };
}

const warn = (error: Error) => console.warn('[Communities] update failed', error.message);
