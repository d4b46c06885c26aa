/*
 * Joins a member's name in the space with the user's picture, status and speaking state, and hands
 * them to Avatar.
 */
import { useSpacesStore } from '../../backend/store/spacesStore';
import { Avatar } from '../kit/Avatar';
import { useMemberDisplay, useUser } from '../selectors';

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
  // A user who is not known yet counts as offline and has no picture.
  const { avatarUrl, status = 'offline' } = useUser(userId) ?? {};
  // Without showsSpeaking the selector ignores who speaks.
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
