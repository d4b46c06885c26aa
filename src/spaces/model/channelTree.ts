import { isThread, isVoiceLike, type SpaceChannel } from './channel';
import {
  computeBasePermissions,
  computeChannelPermissions,
  type PermContext,
} from './permissionRules';
import { has, P } from './permissions';
import type { SpaceMember } from './space';

export interface ChannelTreeSection {
  /** Null for the channels outside any category. */
  category: SpaceChannel | null;
  channels: SpaceChannel[];
}

/**
 * The channels that the member sees, in the order of the sidebar. Only members who may manage
 * channels see empty categories.
 */
export function channelTree(
  member: SpaceMember | undefined,
  context: PermContext,
): ChannelTreeSection[] {
  const sees = (channel: SpaceChannel) =>
    has(computeChannelPermissions(member, channel, context), P.VIEW_CHANNEL);
  const manages = has(computeBasePermissions(member, context), P.MANAGE_CHANNELS);

  const listed = context.channels
    .filter(({ type }) => !isThread(type))
    .sort((a, b) => +isVoiceLike(a.type) - +isVoiceLike(b.type) || a.position - b.position);
  const categories = listed.filter(({ type }) => type === 'category');
  const visible = listed.filter((channel) => channel.type !== 'category' && sees(channel));

  return [null, ...categories]
    .map((category) => ({
      category,
      channels: visible.filter(({ parentId }) => (parentId ?? null) === (category?.id ?? null)),
    }))
    .filter(
      ({ category, channels }) => channels.length > 0 || (category && manages && sees(category)),
    );
}
