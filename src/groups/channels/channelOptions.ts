/*
 * Builds the action sheet entries for a channel and for a single post, depending on the person's
 * role, whether they follow and the channel's visibility. Building them changes nothing: the work
 * starts when an entry is pressed, and the ones that delete something or reset the invite ask for
 * confirmation first. Most changes go through the channels store, while invites are handled by the
 * repository directly. Promises are passed to `orTell` together with the text key for a failure.
 */
import type { Translate } from '@/i18n/translate';
import type { ActionSheetOption } from '@/ui/ActionSheet';
import { confirmAction } from '@/ui/dialogs';
import { goBackOr } from '@/ui/goBackOr';
import { orTell } from '@/ui/orTell';
import { shareLink } from '@/ui/shareLink';
import { publicChannelUrl, shareableInviteUrl } from '../shareableLinks';
import type { ChannelPost, ChannelSummary } from './channelModel';
import { channelRepository } from './channelRepository';
import { useChannelsStore } from './channelsStore';

export type ChannelSheet = 'options' | 'edit' | 'admins';

export const leaveChannelScreen = (): void => goBackOr('/channels');

/** What the person can do with a channel. */
export function channelOptions(
  t: Translate,
  channel: ChannelSummary,
  openSheet: (sheet: ChannelSheet) => void,
): ActionSheetOption[] {
  // Read without a hook, so this function can be called outside rendering.
  const { setMuted, unfollow, remove } = useChannelsStore.getState();
  const { id, isFollowing, muted, myRole } = channel;
  const isAdmin = myRole !== null;
  const isPrivate = channel.visibility === 'private';

  // Entries that don't apply become `false` and are filtered out at the end, which keeps the order
  // fixed.
  const options: (ActionSheetOption | false)[] = [
    isFollowing && {
      label: t(muted ? 'channels.unmute' : 'channels.mute'),
      icon: muted ? 'bell' : 'bellOff',
      // The new value comes from the channel as it was when the list was built, so the list must
      // be rebuilt after a change.
      onPress: () => orTell('channels.updateFailed', setMuted(id, !muted)),
    },
    (!isPrivate || isAdmin) && {
      label: t('channels.share'),
      icon: 'share',
      onPress: () => orTell('channels.shareFailed', shareChannel(t, channel)),
    },
    isAdmin && { label: t('channels.edit'), icon: 'edit', onPress: () => openSheet('edit') },
    isAdmin &&
      isPrivate && {
        label: t('channels.resetInvite'),
        icon: 'link',
        onPress: () =>
          confirmAction({
            title: t('channels.resetInvite'),
            message: t('channels.resetInviteBody'),
            confirmLabel: t('groups.reset'),
            // The new token is not used here. Sharing asks for the current one each time.
            onConfirm: () => orTell('groups.resetFailed', channelRepository.rotateInvite(id)),
          }),
      },
    isAdmin && {
      label: t('channels.admins'),
      icon: 'shieldCheck',
      onPress: () => openSheet('admins'),
    },
    isFollowing && {
      label: t('channels.unfollow'),
      icon: 'close',
      destructive: true,
      async onPress() {
        const isDone = await orTell('channels.unfollowFailed', unfollow(id));
        // Someone without a role leaves the screen of a private channel after unfollowing it.
        // Admins, and people in a public channel, stay.
        if (isDone && isPrivate && !isAdmin) leaveChannelScreen();
      },
    },
    myRole === 'owner' && {
      label: t('channels.delete'),
      icon: 'trash',
      destructive: true,
      onPress: () =>
        confirmAction({
          title: t('channels.delete'),
          message: t('channels.deleteBody'),
          confirmLabel: t('common.delete'),
          destructive: true,
          // Leaves the screen only after the channel is removed. If that fails, `then` is skipped
          // and the rejection reaches `orTell`.
          onConfirm: () => orTell('thread.deleteFailed', remove(id).then(leaveChannelScreen)),
        }),
    },
  ];
  return options.filter((option) => option !== false);
}

/** What an admin can do with a post. */
export const postOptions = (t: Translate, post: ChannelPost): ActionSheetOption[] => [
  {
    label: t('channels.deleteUpdate'),
    icon: 'trash',
    destructive: true,
    onPress: () =>
      confirmAction({
        title: t('channels.deleteUpdate'),
        message: t('channels.deleteUpdateBody'),
        confirmLabel: t('common.delete'),
        destructive: true,
        onConfirm: () =>
          orTell('thread.deleteFailed', useChannelsStore.getState().deletePost(post)),
      }),
  },
];

/**
 * A public channel is shared by its id, a private one by its invite token. Because the function is
 * async, the error for a missing token arrives as a rejection, which the caller's `orTell`
 * receives.
 */
async function shareChannel(t: Translate, { id, name, handle, visibility }: ChannelSummary) {
  if (visibility === 'public')
    return shareLink(publicChannelUrl(id), t('channels.followShareHandle', { name, handle }));
  const token = await channelRepository.getInviteToken(id);
  if (!token) throw new Error(t('channels.noInvite'));
  await shareLink(shareableInviteUrl(token), t('channels.followShare', { name }));
}
