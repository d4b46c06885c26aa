import type { AuthUser } from '@/core/auth/authRepository';
import { useAuthStore } from '@/core/auth/authStore';
import { onSignedOut, onSignOut } from '@/core/auth/signOutSteps';
import { whenCallTakes } from '@/platform/media/callHold';
import type { SpaceUser } from '../model/space';
import { useSpacesStore } from './spacesStore';

/** For every account, the demo too. Ends at sign-out, or by the function that it gives. */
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

// Not for a ring, or anybody could take the person out of a room. Only this device's own stay.
whenCallTakes('microphone', () => {
  const { voiceEngine, leaveVoice } = useSpacesStore.getState();
  if (voiceEngine) void leaveVoice();
});

// While the backend still listens: or the others would see the person sitting there.
onSignOut(async () => {
  const spaces = useSpacesStore.getState();
  // Without an engine it is another device of theirs that sits there.
  if (spaces.voiceEngine) await spaces.leaveVoice();
  if (useSpacesStore.getState().backend === spaces.backend) spaces.teardown();
});

onSignedOut(() => useSpacesStore.getState().teardown());
