import { useEffect } from 'react';
import { create } from 'zustand';
import { currentSession } from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { supabase } from '@/core/backend';
import { LiveTopic } from '@/core/liveTopic';
import { userChannel } from '@/core/userChannel';
import { messageRepository } from '../messageRepository';
import type { ApplyResult } from '../receiving/storeRows';
import { presenceTopic } from './presenceService';

export interface PresenceInfo {
  online: boolean;
  lastSeenAt: string | null;
}

interface Watch {
  /** The number of screens that show this person. */
  screens: number;
  end(): void;
}

const REFRESH_MS = 60_000;
/** After somebody goes offline, the server needs a moment to store when they were last seen. */
const AFTER_LEAVING_MS = 1500;
const OFFLINE: PresenceInfo = { online: false, lastSeenAt: null };

/** The people who are shown on a screen, by user id. */
export const usePresenceStore = create<Record<string, PresenceInfo>>()(() => ({}));

const watches = new Map<string, Watch>();

export function usePresence(userId: string | null | undefined): PresenceInfo {
  useEffect(() => (userId ? watchPresence(userId) : undefined), [userId]);
  return usePresenceStore((people) => people[userId ?? ''] ?? OFFLINE);
}

/** Returns a function that stops watching. Does nothing for the own account and in the demo. */
export function watchPresence(userId: string): () => void {
  const session = currentSession();
  if (!session || session.isDemo || session.userId === userId) return () => {};
  const watch = watches.get(userId) ?? startWatch(userId);
  watches.set(userId, watch);
  watch.screens++;
  return () => {
    watch.screens--;
    if (watch.screens === 0) watch.end();
  };
}

export function stopAllPresenceWatches(): void {
  for (const watch of watches.values()) watch.end();
}

onSignedOut(stopAllPresenceWatches);

function startWatch(userId: string): Watch {
  let hasEnded = false;
  const current = () => usePresenceStore.getState()[userId] ?? OFFLINE;

  function show(changes: Partial<PresenceInfo>) {
    const info = { ...current(), ...changes };
    const isNew = info.online !== current().online || info.lastSeenAt !== current().lastSeenAt;
    if (isNew && !hasEnded) usePresenceStore.setState({ [userId]: info });
  }

  async function readLastSeen() {
    const { data, error } = await supabase.rpc('get_last_seen', { p_user_id: userId });
    if (!error) show({ lastSeenAt: data });
  }

  let afterLeaving: ReturnType<typeof setTimeout> | undefined;
  let topic: LiveTopic | undefined;

  function leave() {
    show({ online: false });
    topic?.leave();
    topic = undefined;
  }

  /**
   * Asks first, because a refused join blocks everything else on the connection for seconds. Asks
   * again while joined, because the server doesn't remove people who are blocked later.
   */
  async function joinIfAllowed() {
    const { data: isAllowed } = await supabase.rpc('may_see_online', { p_user_id: userId });
    if (isAllowed === false) leave();
    if (!isAllowed || topic || hasEnded) return;
    topic = new LiveTopic(presenceTopic(userId), {
      onPresence(present) {
        const online = Object.keys(present).length > 0;
        if (current().online && !online) afterLeaving = setTimeout(readLastSeen, AFTER_LEAVING_MS);
        show({ online });
      },
      // Leaves the topic, because it must only be joined again after asking.
      onLost: leave,
    });
  }

  function look() {
    void joinIfAllowed();
    if (!current().online) void readLastSeen();
  }

  const refresh = setInterval(look, REFRESH_MS);
  const endJoining = userChannel.onJoin(look);
  // Only contacts are shown as online. A person who answers becomes a contact.
  const endReceiving = messageRepository.onReceived((_, results) => {
    const isFromThem = (result: ApplyResult) =>
      result.kind === 'message' && result.message.senderUserId === userId;
    if (!topic && results.some(isFromThem)) void joinIfAllowed();
  });
  look();

  return {
    screens: 0,
    end() {
      if (hasEnded) return;
      hasEnded = true;
      watches.delete(userId);
      topic?.leave();
      endJoining();
      endReceiving();
      clearInterval(refresh);
      clearTimeout(afterLeaving);
      usePresenceStore.setState(({ [userId]: _, ...others }) => others, true);
    },
  };
}
