import type {
  PermissionOverwrite,
  SpaceChannel,
  SpaceChannelType,
  ThreadType,
} from '../model/channel';
import type { GuardianRule } from '../model/guardian';
import type { DiscoverableSpace, InvitePreview, SpaceInvite } from '../model/invite';
import type {
  NotificationSetting,
  ReadState,
  SpaceAttachment,
  SpaceMessage,
} from '../model/message';
import type { AuditEntry, SpaceBan } from '../model/moderation';
import type { PermissionBits } from '../model/permissions';
import type {
  OwnStatus,
  Space,
  SpaceMode,
  SpaceRole,
  SpaceSnapshot,
  SpaceUser,
} from '../model/space';
import type { VoiceState } from '../model/voice';
import type { SpacesListener } from './spacesEvents';

/**
 * Stores the spaces of one person, from `init` to `dispose`. It enforces every rule, and rejects
 * with a sentence to show to the person. Changes by an operation arrive as events, before or after
 * its response. `scenarios/` shows what each operation does.
 */
export interface SpacesBackend
  extends SpaceOperations,
    ChannelOperations,
    RoleOperations,
    MessageOperations,
    ReadingOperations,
    InviteOperations,
    ModerationOperations,
    VoiceOperations {
  readonly kind: 'local' | 'supabase';
  /** Call this before every other operation except `subscribe`. */
  init(me: SpaceUser): Promise<void>;
  /** No event is sent afterwards. */
  dispose(): void;
  subscribe(listener: SpacesListener): () => void;
  setPresence(status: OwnStatus, activity: string | null): void;
  /** Called when the person has changed their display name. */
  setMyName(displayName: string): void;
  /**
   * Call these when a space or channel is shown. Events for others may be missing until they are
   * shown.
   */
  watchSpace(spaceId: string): void;
  watchChannel(channelId: string): void;
  sendTyping(channelId: string): void;
}

export interface SpaceOperations {
  listSpaces(): Promise<Space[]>;
  getSnapshot(spaceId: string): Promise<SpaceSnapshot>;
  createSpace(input: NewSpaceInput): Promise<Space>;
  updateSpace(spaceId: string, patch: SpacePatch): Promise<void>;
  deleteSpace(spaceId: string): Promise<void>;
  leaveSpace(spaceId: string): Promise<void>;
}

export interface NewSpaceInput {
  name: string;
  mode: SpaceMode;
  templateId: string;
  iconUrl?: string | null;
  accent?: string;
}

export const SPACE_PATCH_KEYS = [
  'name',
  'description',
  'accent',
  'isDiscoverable',
  'systemChannelId',
  'defaultNotifications',
] as const;
export type SpacePatch = Partial<Pick<Space, (typeof SPACE_PATCH_KEYS)[number]>>;

export interface ChannelOperations {
  createChannel(input: NewChannelInput): Promise<SpaceChannel>;
  updateChannel(channelId: string, patch: ChannelPatch): Promise<void>;
  /** Also deletes the threads of a channel. The channels of a category move to the top level. */
  deleteChannel(channelId: string): Promise<void>;
  reorderChannels(spaceId: string, placements: ChannelPlacement[]): Promise<void>;
  /**
   * @param known the overwrite before the change, as this device knew it. Later changes by others
   *   are kept.
   */
  setOverwrite(
    channelId: string,
    overwrite: PermissionOverwrite,
    known?: Pick<PermissionOverwrite, 'allow' | 'deny'>,
  ): Promise<void>;
  removeOverwrite(
    channelId: string,
    type: PermissionOverwrite['type'],
    targetId: string,
  ): Promise<void>;
  syncWithCategory(channelId: string): Promise<void>;
}

export interface NewChannelInput {
  spaceId: string;
  type: Exclude<SpaceChannelType, ThreadType>;
  /** The name as it was typed. */
  name: string;
  parentId?: string | null;
  topic?: string | null;
  isPrivate?: boolean;
  /** The roles that may see a private channel, besides its creator. */
  allowRoleIds?: string[];
  userLimit?: number;
}

export const CHANNEL_PATCH_KEYS = [
  'name',
  'topic',
  'slowmodeSec',
  'nsfw',
  'requireTag',
  'userLimit',
  'bitrate',
] as const;
export const THREAD_PATCH_KEYS = ['name', 'topic', 'locked'] as const;
export type ChannelPatch = Partial<
  Pick<SpaceChannel, (typeof CHANNEL_PATCH_KEYS | typeof THREAD_PATCH_KEYS)[number]>
>;

export interface ChannelPlacement {
  id: string;
  parentId: string | null;
  position: number;
}

export interface RoleOperations {
  /** Puts the new role right below the highest role of its creator. */
  createRole(spaceId: string, patch: RolePatch): Promise<SpaceRole>;
  /**
   * @param known the permissions before the change, as this device knew them. Later changes by
   *   others are kept.
   */
  updateRole(
    roleId: string,
    spaceId: string,
    patch: RolePatch,
    known?: PermissionBits,
  ): Promise<void>;
  deleteRole(roleId: string, spaceId: string): Promise<void>;
  /** `roleIds` are all roles except @everyone, most senior first. */
  reorderRoles(spaceId: string, roleIds: string[]): Promise<void>;
  /**
   * @param roleIds all roles that the member has after the change.
   * @param knownIds the roles before the change, as this device knew them. Later changes by others
   *   are kept.
   */
  setMemberRoles(
    spaceId: string,
    userId: string,
    roleIds: string[],
    knownIds?: string[],
  ): Promise<void>;
  setNickname(spaceId: string, userId: string, nickname: string | null): Promise<void>;
}

export const ROLE_PATCH_KEYS = [
  'name',
  'color',
  'icon',
  'permissions',
  'hoist',
  'mentionable',
  'selfAssignable',
] as const;
export type RolePatch = Partial<Pick<SpaceRole, (typeof ROLE_PATCH_KEYS)[number]>>;

export interface MessageOperations {
  /**
   * The newest messages before `beforeId`, oldest first. Fewer than the limit (50) means that there
   * are no older ones.
   */
  fetchMessages(
    channelId: string,
    beforeId: string | null,
    limit?: number,
  ): Promise<SpaceMessage[]>;
  sendMessage(message: OutgoingMessage): Promise<SpaceMessage>;
  /**
   * `attachments` are the message's current ones. An encrypted message is encrypted again with
   * them.
   */
  editMessage(
    messageId: string,
    channelId: string,
    content: string,
    attachments?: SpaceAttachment[],
  ): Promise<void>;
  deleteMessage(messageId: string, channelId: string): Promise<void>;
  toggleReaction(messageId: string, channelId: string, emoji: string): Promise<void>;
  setPinned(messageId: string, channelId: string, pinned: boolean): Promise<void>;
  /** If the first message is refused, no thread is created. */
  createThread(input: NewThreadInput): Promise<SpaceChannel>;
  /** Newest first, at most 50. "from:name" in the query searches for an author. */
  searchMessages(spaceId: string, query: string): Promise<SpaceMessage[]>;
}

export interface OutgoingMessage {
  channelId: string;
  content: string;
  replyToId?: string | null;
  attachments?: SpaceAttachment[];
  /** The same for every attempt, so that the message is stored only once. */
  nonce: string;
}

export interface NewThreadInput {
  parentChannelId: string;
  name: string;
  fromMessageId?: string | null;
  isPrivate?: boolean;
  tagIds?: string[];
  /** The text of the first message. */
  content?: string;
}

export interface ReadingOperations {
  ackChannel(channelId: string, messageId: string): Promise<void>;
  getReadStates(): Promise<ReadState[]>;
  getNotificationSettings(): Promise<NotificationSetting[]>;
  setNotificationSetting(setting: NotificationSetting): Promise<void>;
}

export interface InviteOperations {
  createInvite(spaceId: string, options: InviteOptions): Promise<SpaceInvite>;
  /** The valid invites. People who manage the space get all of them, others only their own. */
  listInvites(spaceId: string): Promise<SpaceInvite[]>;
  revokeInvite(code: string): Promise<void>;
  previewInvite(codeOrLink: string): Promise<InvitePreview | null>;
  acceptInvite(codeOrLink: string): Promise<Space>;
  listDiscoverable(query?: string): Promise<DiscoverableSpace[]>;
  joinDiscoverable(spaceId: string): Promise<Space>;
}

export type InviteOptions = Pick<SpaceInvite, 'channelId' | 'maxUses' | 'maxAgeSec'>;

export interface ModerationOperations {
  kickMember(spaceId: string, userId: string, reason?: string): Promise<void>;
  banMember(spaceId: string, userId: string, options: BanOptions): Promise<void>;
  unbanMember(spaceId: string, userId: string): Promise<void>;
  listBans(spaceId: string): Promise<SpaceBan[]>;
  /** `until` is the end of the timeout. Null ends a running one. */
  timeoutMember(
    spaceId: string,
    userId: string,
    until: string | null,
    reason?: string,
  ): Promise<void>;
  /** Newest first. */
  listAuditLog(spaceId: string): Promise<AuditEntry[]>;
  listGuardianRules(spaceId: string): Promise<GuardianRule[]>;
  saveGuardianRule(rule: GuardianRule): Promise<void>;
  deleteGuardianRule(spaceId: string, ruleId: string): Promise<void>;
}

export interface BanOptions {
  reason?: string;
  /** Also deletes the messages that the member wrote within this time before the ban. */
  purgeSeconds?: number;
}

export interface VoiceOperations {
  joinVoice(channelId: string): Promise<VoiceJoinResult>;
  leaveVoice(): Promise<void>;
  /** Leaves voice while the page is closing, without waiting for a response. */
  leaveVoiceWithPage(): void;
  updateVoice(patch: VoicePatch): Promise<void>;
  moderateVoice(spaceId: string, userId: string, action: VoiceModeration): Promise<void>;
  startStage(channelId: string, topic: string): Promise<void>;
  endStage(channelId: string): Promise<void>;
}

export interface VoiceJoinResult {
  state: VoiceState;
  /** How to reach the media service, if there is one. Only the voice engine reads it. */
  livekit: object | null;
}

export interface VoicePatch
  extends Partial<Pick<VoiceState, 'selfMute' | 'selfDeaf' | 'selfVideo' | 'selfStream'>> {
  requestToSpeak?: boolean;
}

export interface VoiceModeration
  extends Partial<Pick<VoiceState, 'serverMute' | 'serverDeaf' | 'suppress'>> {
  /** The channel to move the member to. Null disconnects them. */
  moveTo?: string | null;
}

/**
 * Copies only the given keys. Types don't keep others out of a patch, and `parentId` or `position`
 * would move a channel.
 */
export function onlyKeys<Patch extends object, Key extends keyof Patch>(
  patch: Patch,
  keys: readonly Key[],
): Partial<Pick<Patch, Key>> {
  const taken: Partial<Pick<Patch, Key>> = {};
  for (const key of keys) if (patch[key] !== undefined) taken[key] = patch[key];
  return taken;
}
