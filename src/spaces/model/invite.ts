import type { Space } from './space';

export interface SpaceInvite {
  code: string;
  spaceId: string;
  channelId?: string | null;
  inviterId: string;
  /** 0 means no limit. */
  maxUses: number;
  uses: number;
  /** 0 means that the invite never expires. */
  maxAgeSec: number;
  createdAt: string;
}

/** What people see of a space before they join. */
export type SpaceListing = Pick<
  Space,
  'id' | 'name' | 'iconUrl' | 'accent' | 'mode' | 'description'
>;

export interface InvitePreview {
  code: string;
  space: SpaceListing;
  memberCount: number;
  onlineCount: number;
  alreadyMember: boolean;
}

export interface DiscoverableSpace extends SpaceListing {
  memberCount: number;
  onlineCount: number;
}

/** People paste the code or the whole link. */
export const inviteCodeOf = (codeOrLink: string): string =>
  codeOrLink.trim().replace(/^.*\/s\//s, '');

export function inviteExpired(invite: SpaceInvite, now = Date.now()): boolean {
  const { maxUses, uses, maxAgeSec, createdAt } = invite;
  if (maxUses > 0 && uses >= maxUses) return true;
  return maxAgeSec > 0 && now - Date.parse(createdAt) > maxAgeSec * 1000;
}
