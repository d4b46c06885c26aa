import type { SpaceChannel } from './channel';
import type { PermissionBits } from './permissions';
import type { SpaceStage, VoiceState } from './voice';

// Never change a record of spaces that you receive, but make a new one. Times are ISO texts in UTC.

/** A private space encrypts its messages and files, and is never listed for strangers. */
export type SpaceMode = 'private' | 'community';

export interface Space {
  /** Also the id of its @everyone role. */
  id: string;
  ownerId: string;
  name: string;
  description?: string | null;
  iconUrl?: string | null;
  bannerUrl?: string | null;
  accent: string;
  mode: SpaceMode;
  isDiscoverable: boolean;
  verificationLevel: number;
  /** 0: all messages, 1: only mentions. */
  defaultNotifications: number;
  /** The channel with the welcome message and the notices about new members. */
  systemChannelId?: string | null;
  rulesChannelId?: string | null;
  afkChannelId?: string | null;
  memberCount: number;
  createdAt: string;
  /** The version of the space key on the server. Missing means 1. */
  keyVersion?: number;
}

export interface SpaceRole {
  id: string;
  spaceId: string;
  name: string;
  /** 24 bits of RGB; 0 is no colour. */
  color: number;
  icon?: string | null;
  /** Higher is more senior; @everyone has 0. */
  position: number;
  permissions: PermissionBits;
  /** Members with this role are listed in a group of their own. */
  hoist: boolean;
  mentionable: boolean;
  selfAssignable?: boolean;
}

export interface SpaceMember {
  spaceId: string;
  userId: string;
  nickname?: string | null;
  /** Without @everyone, which all members have. */
  roleIds: string[];
  joinedAt: string;
  timedOutUntil?: string | null;
}

export type PresenceStatus = 'online' | 'idle' | 'dnd' | 'offline';
/** What a person can choose for themselves. */
export type OwnStatus = 'online' | 'idle' | 'dnd' | 'invisible';

export const MAX_CUSTOM_STATUS = 128;

export const shownStatus = (status: OwnStatus): PresenceStatus =>
  status === 'invisible' ? 'offline' : status;

export interface SpaceUser {
  id: string;
  username: string;
  displayName: string;
  avatarUrl?: string | null;
  status: PresenceStatus;
  activity?: string | null;
  isBot?: boolean;
}

export interface SpaceSnapshot {
  space: Space;
  roles: SpaceRole[];
  members: SpaceMember[];
  /** The channels that the person may view, and every category. */
  channels: SpaceChannel[];
  voiceStates: VoiceState[];
  stages: SpaceStage[];
  users: SpaceUser[];
}
