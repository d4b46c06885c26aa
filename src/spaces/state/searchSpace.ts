import type { SpaceMessage } from '../model/message';
import { findMessages } from '../model/searchQuery';
import { isStored } from './messagePage';
import { useSpacesStore } from './spacesStore';

/**
 * Searches private spaces in the messages that are loaded here, because the server can't read them.
 */
export async function searchSpace(spaceId: string, query: string): Promise<SpaceMessage[]> {
  const { backend, spaces, data, messages, users } = useSpacesStore.getState();
  if (!backend) return [];
  if (backend.kind === 'local' || spaces[spaceId]?.mode === 'community')
    return backend.searchMessages(spaceId, query);
  const held = data[spaceId]?.channels.flatMap(({ id }) => messages[id]?.items ?? []) ?? [];
  const readable = held.filter((message) => isStored(message) && !message.locked);
  return findMessages(readable, users, query);
}
