import { onSignedOut } from '@/core/auth/signOutSteps';
import { LiveTopic } from '@/core/liveTopic';

/** By group. A topic has one owner, but the chat and the group's screen can both be open. */
const open = new Map<string, { topic: LiveTopic; listeners: Set<() => void> }>();
onSignedOut(() => open.clear());

/**
 * Tells when something has happened in a group, and when the line is there again, because nothing
 * that was sent meanwhile is repeated. Gives the function that ends it.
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
