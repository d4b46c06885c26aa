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
 * Where spaces live, for one person from `init` to `dispose`. It enforces every rule, and refuses
 * with a sentence for the person. What an operation changes comes as events, before or after its
 * answer. `scenarios/` says what each operation does.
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
  /** Before every other operation but `subscribe`. */
  init(me: SpaceUser): Promise<void>;
  /** No event comes after it. */
  dispose(): void;
  subscribe(listener: SpacesListener): () => void;
  setPresence(status: OwnStatus, activity: string | null): void;
  /** Called when the person has changed their display name. */
  setMyName(displayName: string): void;
  /** They are on the screen. Of others, not every change may be told until they are again. */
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
  /** Threads go with their channel; the channels of a category move to the top. */
  deleteChannel(channelId: string): Promise<void>;
  reorderChannels(spaceId: string, placements: ChannelPlacement[]): Promise<void>;
  /** @param known the overwrite before the change, as this device knew it. Other changes since then stay. */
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
  /** As it was typed. */
  name: string;
  parentId?: string | null;
  topic?: string | null;
  isPrivate?: boolean;
  /** Who may see a private channel besides its maker. */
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
  /** Right below the highest role of its maker. */
  createRole(spaceId: string, patch: RolePatch): Promise<SpaceRole>;
  /**
   * @param known the permissions before the change, as this device knew them. Other changes since then
   *   stay.
   */
  updateRole(
    roleId: string,
    spaceId: string,
    patch: RolePatch,
    known?: PermissionBits,
  ): Promise<void>;
  deleteRole(roleId: string, spaceId: string): Promise<void>;
  /** All but @everyone, most senior first. */
  reorderRoles(spaceId: string, roleIds: string[]): Promise<void>;
  /**
   * All that the member is to have.
   *
   * @param knownIds the roles before the change, as this device knew them. Other changes since then stay.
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
  /** The newest before that one, oldest first. Fewer than the limit (50) means that there are no older ones. */
  fetchMessages(
    channelId: string,
    beforeId: string | null,
    limit?: number,
  ): Promise<SpaceMessage[]>;
  sendMessage(message: OutgoingMessage): Promise<SpaceMessage>;
  /** The attachments that it has: a sealed message is sealed anew with them. */
  editMessage(
    messageId: string,
    channelId: string,
    content: string,
    attachments?: SpaceAttachment[],
  ): Promise<void>;
  deleteMessage(messageId: string, channelId: string): Promise<void>;
  toggleReaction(messageId: string, channelId: string, emoji: string): Promise<void>;
  setPinned(messageId: string, channelId: string, pinned: boolean): Promise<void>;
  /** There is no thread when its first message is refused. */
  createThread(input: NewThreadInput): Promise<SpaceChannel>;
  /** Newest first, at most 50. "from:name" in the query asks for an author. */
  searchMessages(spaceId: string, query: string): Promise<SpaceMessage[]>;
}

export interface OutgoingMessage {
  channelId: string;
  content: string;
  replyToId?: string | null;
  attachments?: SpaceAttachment[];
  /** The same for every try. */
  nonce: string;
}

export interface NewThreadInput {
  parentChannelId: string;
  name: string;
  fromMessageId?: string | null;
  isPrivate?: boolean;
  tagIds?: string[];
  /** Of its first message. */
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
  /** Those that still work: the person's own, or all for those who manage the space. */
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
  /** Null ends it. */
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
  /** What the member wrote in these last seconds is deleted. */
  purgeSeconds?: number;
}

export interface VoiceOperations {
  joinVoice(channelId: string): Promise<VoiceJoinResult>;
  leaveVoice(): Promise<void>;
  /** From a page that is ending. */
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
  /** Null disconnects. */
  moveTo?: string | null;
}

/** Types do not keep other keys out of a patch, and `parentId` or `position` would move things. */
export function onlyKeys<Patch extends object, Key extends keyof Patch>(
  patch: Patch,
  keys: readonly Key[],
): Partial<Pick<Patch, Key>> {
  const taken: Partial<Pick<Patch, Key>> = {};
  for (const key of keys) if (patch[key] !== undefined) taken[key] = patch[key];
  return taken;
}
