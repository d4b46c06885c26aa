/*
 * Draws a user's avatar from live store data, under the name they have in the space.
 */
import { Avatar } from '../kit/Avatar';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { useUser } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';

interface MemberAvatarProps {
  spaceId: string | null | undefined;
  userId: string;
  size: number;
  showsStatus?: boolean;
  showsSpeaking?: boolean;
}

export function MemberAvatar({
  spaceId,
  userId,
  size,
  showsStatus,
  showsSpeaking,
}: MemberAvatarProps) {
  const { name } = useMemberDisplay(spaceId, userId);
  // A user whom the store doesn't know gets no picture and counts as offline.
  const { avatarUrl, status = 'offline' } = useUser(userId) ?? {};
  // Without showsSpeaking the selector doesn't read the speaking map, so changes there don't
  // render this avatar again.
  const speaking = useSpacesStore((state) => showsSpeaking && state.speaking[userId]);

  return (
    <Avatar
      id={userId}
      name={name}
      url={avatarUrl}
      size={size}
      status={showsStatus ? status : undefined}
      speaking={speaking}
    />
  );
}
