import type { AuthUser } from '@/core/auth/authRepository';
import { useAuthStore } from '@/core/auth/authStore';
import { onSignedOut, onSignOut } from '@/core/auth/signOutSteps';
import { whenCallTakes } from '@/platform/media/callHold';
import type { SpaceUser } from '../model/space';
import { useSpacesStore } from './spacesStore';

/**
 * Starts spaces for an account, also for the demo's. Signing out or the returned function ends
 * them.
 */
export function startSpaces(account: AuthUser): () => void {
  const { init, setMyName, teardown } = useSpacesStore.getState();
  void init(spaceUserOf(account));
  const stopFollowing = useAuthStore.subscribe(({ user }) => {
    if (user?.id === account.id) setMyName(spaceUserOf(user).displayName);
  });
  return () => {
    stopFollowing();
    teardown();
  };
}

export const spaceUserOf = ({
  id,
  email,
  username,
  displayName,
  avatarReference,
}: AuthUser): SpaceUser => ({
  id,
  username: username || email.split('@')[0] || 'you',
  displayName: displayName || username || 'You',
  avatarUrl: avatarReference?.startsWith('http') ? avatarReference : null,
  status: 'online',
});

// Leave the voice channel when a call uses the microphone, but not when a call only rings.
// Otherwise anybody could remove the person from the channel by calling. Other devices of theirs
// stay.
whenCallTakes('microphone', () => {
  const { voiceEngine, leaveVoice } = useSpacesStore.getState();
  if (voiceEngine) void leaveVoice();
});

// Leave the voice channel while the backend still accepts requests. Otherwise the other members
// would still see the person in it.
onSignOut(async () => {
  const spaces = useSpacesStore.getState();
  // Without an engine, it is another device of the person that is in the voice channel.
  if (spaces.voiceEngine) await spaces.leaveVoice();
  if (useSpacesStore.getState().backend === spaces.backend) spaces.teardown();
});

onSignedOut(() => useSpacesStore.getState().teardown());
