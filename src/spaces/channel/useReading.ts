import { useIsFocused } from 'expo-router';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { isInForeground, onForegroundChange } from '@/platform/system/appState';
import { useCover } from '@/platform/system/cover';
import type { SpaceChannel } from '../model/channel';
import { NO_PAGE } from '../state/messagePage';
import { useSpacesStore } from '../state/spacesStore';
import { firstUnreadId } from './messages/rowRules';

/** Loads the messages of the open channel, and marks them as read while the person can see them. */
export function useReading({ id: channelId, lastMessageId }: SpaceChannel, isCovered = false) {
  const ready = useSpacesStore((state) => state.ready);
  const page = useSpacesStore(({ messages }) => messages[channelId] ?? NO_PAGE);
  const lastReadId = useSpacesStore(({ readStates }) => readStates[channelId]?.lastReadMessageId);
  const loadMessages = useSpacesStore((state) => state.loadMessages);
  const ack = useSpacesStore((state) => state.ack);
  const isSeen = useIsSeen() && !isCovered;

  // Computed once, so that the "new" divider doesn't move while the person reads.
  const [marker, setMarker] = useState<string | null>();
  const isThere = page.loaded && !page.failed;
  if (marker === undefined && isThere) setMarker(firstUnreadId(page.items, lastReadId));

  const isMissing = page === NO_PAGE;
  // biome-ignore lint/correctness/useExhaustiveDependencies: again when the store has dropped the page
  useEffect(() => {
    if (ready && isSeen) void loadMessages(channelId);
  }, [ready, isSeen, loadMessages, channelId, isMissing]);

  // Depends on both, because the channel and its page are updated one after the other.
  const newest = isThere && `${lastMessageId} ${page.items.at(-1)?.id}`;
  useEffect(() => {
    if (isSeen && newest) ack(channelId);
  }, [isSeen, newest, ack, channelId]);

  return { page, firstUnreadId: marker ?? null };
}

function useIsSeen(): boolean {
  const isInFront = useIsFocused();
  const isLocked = useCover(({ cover }) => cover !== null);
  return useSyncExternalStore(onForegroundChange, isInForeground) && isInFront && !isLocked;
}
