import { useEffect, useState } from 'react';
import type { SpaceChannel } from '../model/channel';
import { useSpacesStore } from '../state/spacesStore';

/**
 * Returns the text of the oldest message in a post's newest page. Loads it without the store, which
 * would otherwise follow every post, and drop the channels that the person is reading.
 */
export function useOpeningText(post: SpaceChannel, mayFetch: boolean): string {
  const { id, lastMessageId, revision } = post;
  const backend = useSpacesStore((state) => state.backend);
  const stored = useSpacesStore(({ messages }) =>
    messages[id]?.loaded ? (messages[id].items[0]?.content ?? '') : undefined,
  );
  const keysReceived = useSpacesStore((state) => state.keysReceived);
  const [fetched, setFetched] = useState({ text: '', revision });
  // The event of a new post arrives before its first message.
  const isNeeded = mayFetch && Boolean(lastMessageId) && stored === undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a key may open what was locked
  useEffect(() => {
    if (!isNeeded) return;
    let isWanted = true;
    backend?.fetchMessages(id, null).then(
      ([oldest]) => isWanted && setFetched({ text: oldest?.content ?? '', revision }),
      // The card is shown without a preview. Opening the post shows the error.
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [backend, id, isNeeded, keysReceived, revision]);

  return stored ?? (fetched.revision === revision ? fetched.text : '');
}
