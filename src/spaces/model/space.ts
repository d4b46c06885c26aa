import type { SpaceChannel } from './channel';
import type { PermissionBits } from './permissions';
import type { SpaceStage, VoiceState } from './voice';

// All records of spaces are values: whoever is handed one never changes it. Times are ISO texts in UTC.

/** A private space seals its messages and files, and is never listed. */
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
  /** Where the welcome and those who join are announced. */
  systemChannelId?: string | null;
  rulesChannelId?: string | null;
  afkChannelId?: string | null;
  memberCount: number;
  createdAt: string;
  /** Of the space key, on the server; none means 1. */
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
  /** Its members are listed apart. */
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
  /** Those that the person may view, and every category. */
  channels: SpaceChannel[];
  voiceStates: VoiceState[];
  stages: SpaceStage[];
  users: SpaceUser[];
}
