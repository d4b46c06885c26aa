import { onSignedOut } from '@/core/auth/signOutSteps';
import { LiveTopic } from '@/core/liveTopic';

/**
 * Joined topics, by group id. The chat and the group's screen share one, because both can be open,
 * but a topic can have only one owner.
 */
const open = new Map<string, { topic: LiveTopic; listeners: Set<() => void> }>();
onSignedOut(() => open.clear());

/**
 * Calls the listener after each event in a group. Also calls it after joining and reconnecting,
 * because events sent while offline are not repeated. Returns the function that stops it.
 */
export function onGroupChange(conversationId: string, listener: () => void): () => void {
  const shared = open.get(conversationId) ?? join(conversationId);
  open.set(conversationId, shared);
  shared.listeners.add(listener);
  return () => {
    shared.listeners.delete(listener);
    if (shared.listeners.size > 0) return;
    shared.topic.leave();
    if (open.get(conversationId) === shared) open.delete(conversationId);
  };
}

function join(conversationId: string) {
  const listeners = new Set<() => void>();
  const tell = () => {
    for (const listener of listeners) listener();
  };
  const topic = new LiveTopic(`group:${conversationId}`, {
    onJoin: tell,
    listen: (channel) => channel.on('broadcast', { event: 'group.event' }, tell),
  });
  return { topic, listeners };
}
