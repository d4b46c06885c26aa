import { coalesced } from '@/core/coalesced';
import { LiveTopic } from '@/core/liveTopic';
import type { Fields } from '@/messages/format/untrusted';
import { parseReactionCounts } from './channelModel';
import {
  dropChannel,
  dropPost,
  readPost,
  showFollowers,
  showReactions,
  useChannelsStore,
} from './channelsStore';

/**
 * Keeps an open channel up to date. Only the server can send on the channel's topic. It sends the
 * ids of posts, which the app then reads with the person's own rights. Returns the function that
 * stops it.
 */
export function watchChannel(channelId: string): () => void {
  const reload = coalesced(() => useChannelsStore.getState().open(channelId).catch(warn));
  const read = ({ id }: Fields) => readPost(channelId, String(id)).catch(warn);
  const handlers: Record<string, (payload: Fields) => unknown> = {
    'post.new': read,
    'post.updated': read,
    'post.deleted': ({ id }) => dropPost(channelId, String(id)),
    'post.reactions': ({ id, reaction_counts: counts }) =>
      showReactions(channelId, String(id), parseReactionCounts(counts)),
    'channel.followers': ({ count }) => showFollowers(channelId, Number(count)),
    'channel.updated': reload,
    'channel.deleted': () => dropChannel(channelId),
  };

  const topic = new LiveTopic(`channel:${channelId}`, {
    // Also called after a reconnect, because events sent while offline are not repeated.
    onJoin: reload,
    onLost(reason) {
      // The channel was deleted or made private while this device was offline.
      if (reason.includes('Unauthorized')) void reload();
    },
    listen(channel) {
      for (const [event, handle] of Object.entries(handlers))
        channel.on('broadcast', { event }, ({ payload }) => handle(payload));
    },
  });
  return () => topic.leave();
}

const warn = (error: Error) => console.warn('[Channels] update failed', error.message);
