/*
 * Builds the action sheet entries for a community from the viewer's role. Each backend action goes
 * through the caller's `run` with its own failure text, and deleting and leaving ask for
 * confirmation first. After either of those, the chat list is reloaded and the screen is left.
 */
import type { Translate } from '@/i18n/translate';
import type { ActionSheetOption } from '@/ui/ActionSheet';
import { confirmAction } from '@/ui/dialogs';
import { goBackOr } from '@/ui/goBackOr';
import { shareLink } from '@/ui/shareLink';
import type { RunAction } from '@/ui/useAction';
import { groupRepository, type InviteOptions } from '../groupRepository';
import { isAdminRole } from '../groupRules';
import { reloadChatList } from '../openChat';
import { pickAvatarDataUri } from '../pickAvatar';
import { shareableInviteUrl } from '../shareableLinks';
import { useCommunitiesStore } from './communitiesStore';
import type { CommunitySummary } from './communityModel';

/**
 * The duration is 7 days of 86,400 seconds: 7 × 86,400 = 604,800.
 */
const FOR_A_WEEK: InviteOptions = {
  expiresInSeconds: 604_800,
  maxUses: null,
  requiresApproval: false,
};

export const leaveCommunityScreen = (): void => goBackOr('/communities');

/** What the person can do with a community. */
export function communityOptions(
  t: Translate,
  community: CommunitySummary,
  run: RunAction,
  showMembers: () => void,
): ActionSheetOption[] {
  // Reads the actions without a hook, so this function can be called outside rendering.
  const { update, remove, leave } = useCommunitiesStore.getState();
  const { id, name, myRole } = community;

  // Invites to the announcements chat, because its members are the community's members. Each use
  // creates a new invite before the share dialog opens.
  async function invite() {
    const { token } = await groupRepository.createInvite(
      community.announcementsConversationId,
      FOR_A_WEEK,
    );
    await shareLink(shareableInviteUrl(token), t('communities.joinShare', { name }));
  }
  // Without a picked photo, nothing is sent. Otherwise the change contains only the photo, and the
  // repository sends null for the name and description.
  async function changePhoto() {
    const avatarData = await pickAvatarDataUri();
    if (avatarData) await update(id, { avatarData });
  }

  const forAdmins: ActionSheetOption[] = [
    {
      label: t('communities.invite'),
      icon: 'link',
      onPress: () => run('communities.inviteFailed', invite),
    },
    {
      label: t('communities.changePhoto'),
      icon: 'image',
      onPress: () => run('groups.photoFailed', changePhoto),
    },
    { label: t('newGroup.members'), icon: 'users', onPress: showMembers },
  ];
  const deleting: ActionSheetOption = {
    label: t('communities.delete'),
    icon: 'trash',
    destructive: true,
    // `remove(id)` has to be called inside the callback: calling it starts the request, so an
    // earlier call would delete before the person confirms.
    onPress: () =>
      confirmAction({
        title: t('communities.delete'),
        message: t('communities.deleteBody'),
        confirmLabel: t('common.delete'),
        destructive: true,
        onConfirm: () => run('thread.deleteFailed', () => thenGoBack(remove(id))),
      }),
  };
  const leaving: ActionSheetOption = {
    label: t('communities.leave'),
    icon: 'logout',
    destructive: true,
    onPress: () =>
      confirmAction({
        title: t('communities.leave'),
        message: t('communities.leaveBody'),
        confirmLabel: t('thread.leaveConfirm'),
        destructive: true,
        onConfirm: () => run('communities.leaveFailed', () => thenGoBack(leave(id))),
      }),
  };
  // Exactly one of the last two entries appears. An owner gets deleting and no way to leave from
  // here, and everybody else gets leaving.
  return [...(isAdminRole(myRole) ? forAdmins : []), myRole === 'owner' ? deleting : leaving];
}

/**
 * Waits for a request that is already running. If it fails, the person stays on the screen and the
 * chat list isn't reloaded. Otherwise the list is fresh before the screen goes back.
 */
async function thenGoBack(change: Promise<void>): Promise<void> {
  await change;
  await reloadChatList();
  leaveCommunityScreen();
}
