import { useEffect, useState } from 'react';
import type { SpaceChannel } from '../model/channel';
import { useSpacesStore } from '../state/spacesStore';

/**
 * The oldest message in the newest page of a post. It is fetched past the store, which would follow
 * every post from then on and give up the channels that the person is reading for it.
 */
export function useOpeningText(post: SpaceChannel, mayFetch: boolean): string {
  const { id, lastMessageId, revision } = post;
  const backend = useSpacesStore((state) => state.backend);
  const stored = useSpacesStore(({ messages }) =>
    messages[id]?.loaded ? (messages[id].items[0]?.content ?? '') : undefined,
  );
  const keysReceived = useSpacesStore((state) => state.keysReceived);
  const [fetched, setFetched] = useState({ text: '', revision });
  // A new post is heard of before its first message.
  const isNeeded = mayFetch && Boolean(lastMessageId) && stored === undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a key may open what was locked
  useEffect(() => {
    if (!isNeeded) return;
    let isWanted = true;
    backend?.fetchMessages(id, null).then(
      ([oldest]) => isWanted && setFetched({ text: oldest?.content ?? '', revision }),
      // The card does without; opening the post says what is wrong.
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [backend, id, isNeeded, keysReceived, revision]);

  return stored ?? (fetched.revision === revision ? fetched.text : '');
}
