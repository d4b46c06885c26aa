import type { SpacesBackend } from '../spacesBackend';
import { HostedSpaces } from './hostedSpaces';
import { inviteOperations, moderationOperations, readingOperations } from './memberOperations';
import { messageOperations } from './messageOperations';
import { channelOperations, roleOperations, spaceOperations } from './structureOperations';
import { SignOfLife, voiceOperations } from './voiceOperations';

/**
 * Spaces on the server, which enforces all rules. The app sends requests, receives events, and
 * encrypts and decrypts.
 */
export function createSupabaseSpacesBackend(): SpacesBackend {
  const hosted = new HostedSpaces();
  const signOfLife = new SignOfLife();

  return {
    kind: 'supabase',
    init: (me) => hosted.start(me.id),
    dispose() {
      signOfLife.end();
      hosted.stop();
    },
    subscribe: (listener) => hosted.listeners.subscribe(listener),
    setPresence: (status, activity) => hosted.setPresence(status, activity),
    // The server reads the name from the profile.
    setMyName() {},
    watchSpace: (spaceId) => hosted.watchSpace(spaceId),
    watchChannel: (channelId) => void hosted.feedOf(channelId),
    sendTyping: (channelId) => hosted.feedOf(channelId)?.sendTyping(hosted.me),

    ...spaceOperations(hosted),
    ...channelOperations(hosted),
    ...roleOperations(),
    ...messageOperations(hosted),
    ...readingOperations,
    ...inviteOperations(hosted),
    ...moderationOperations,
    ...voiceOperations(signOfLife),
  };
}
