import { coalesced } from '@/core/coalesced';
import { userChannel } from '@/core/userChannel';
import { onGroupChange } from '../groupTopic';
import { useCommunitiesStore } from './communitiesStore';

/** Keeps an open community up to date. Returns the function that stops it. */
export function watchCommunity(id: string, announcementsId: string): () => void {
  const reload = coalesced(() => useCommunitiesStore.getState().open(id).catch(warn));
  const endings = [
    // Reports changes of the community's members, roles, name and photo.
    onGroupChange(announcementsId, reload),
    // Sent when the person is let into one of the community's groups, or removed from it.
    userChannel.on('chats.changed', reload),
  ];
  return () => {
    for (const end of endings) end();
  };
}

const warn = (error: Error) => console.warn('[Communities] update failed', error.message);
