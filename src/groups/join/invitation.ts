import { friendlyError } from '@/core/backend';
import { t } from '@/i18n/translate';
import { type ChannelInvitePreview, channelRepository } from '../channels/channelRepository';
import { type GroupInvitePreview, groupRepository } from '../groupRepository';
import { inviteStatusText } from '../inviteLinks';

/** The group or channel of an invite. To join a community is to join its announcements chat. */
export type Invitation =
  | { kind: 'group'; token: string; group: GroupInvitePreview }
  | { kind: 'channel'; token: string; channel: ChannelInvitePreview }
  | { kind: 'error'; message: string };

/** The id of the joined chat or channel, or a text that says why the person is not in it. */
export type Acceptance = { id: string } | { outcome: string };

/** Never throws. Tokens of groups and channels look alike, so both are tried. */
export async function readInvitation(token: string | null): Promise<Invitation> {
  if (!token) return refused('invalid');
  try {
    const group = await groupRepository.previewInvite(token);
    if (group.status === 'valid') return { kind: 'group', token, group };
    if (group.status !== 'invalid') return refused(group.status);
    const channel = await channelRepository.previewInvite(token);
    return channel.status === 'valid'
      ? { kind: 'channel', token, channel }
      : refused(channel.status);
  } catch (error) {
    return { kind: 'error', message: friendlyError(error) };
  }
}

/** Never throws. */
export async function accept(
  invitation: Exclude<Invitation, { kind: 'error' }>,
): Promise<Acceptance> {
  try {
    if (invitation.kind === 'channel') {
      const { token, channel } = invitation;
      if (channel.isFollowing) return { id: channel.channelId };
      const { status, channelId } = await channelRepository.followViaInvite(token);
      return acceptance(channelId, status);
    }
    const { token, group } = invitation;
    const { status, conversationId } = group.isMember
      ? group
      : await groupRepository.joinViaInvite(token);
    return acceptance(conversationId, status);
  } catch (error) {
    return { outcome: friendlyError(error) };
  }
}

const refused = (status: string): Invitation => ({
  kind: 'error',
  message: inviteStatusText(t, status),
});

const acceptance = (id: string | null, status: string): Acceptance =>
  id ? { id } : { outcome: inviteStatusText(t, status) };
