import { keyValueStore } from '@/platform/storage/keyValueStore';
import type { SpaceChannel } from '../../model/channel';
import type { GuardianRule } from '../../model/guardian';
import type { SpaceInvite } from '../../model/invite';
import type { NotificationSetting, ReadState, SpaceMessage } from '../../model/message';
import type { AuditEntry, SpaceBan } from '../../model/moderation';
import type { Space, SpaceMember, SpaceRole, SpaceUser } from '../../model/space';
import type { SpaceStage, VoiceState } from '../../model/voice';

/** All spaces of one person on the device. Small enough to search and save as a whole. */
export interface LocalSpacesDb {
  meId: string;
  users: Record<string, SpaceUser>;
  spaces: Record<string, Space>;
  /** Roles, members and channels are stored by space. */
  roles: Record<string, SpaceRole[]>;
  members: Record<string, SpaceMember[]>;
  channels: Record<string, SpaceChannel[]>;
  /** By channel. */
  messages: Record<string, SpaceMessage[]>;
  voice: VoiceState[];
  stages: SpaceStage[];
  invites: SpaceInvite[];
  bans: SpaceBan[];
  /** Newest first. */
  audit: AuditEntry[];
  guardian: GuardianRule[];
  readStates: Record<string, ReadState>;
  notif: NotificationSetting[];
  /** When somebody last wrote in a slow channel, by "channel:person". */
  slowmode: Record<string, number>;
}

export const emptyDb = (meId: string): LocalSpacesDb => ({
  meId,
  users: {},
  spaces: {},
  roles: {},
  members: {},
  channels: {},
  messages: {},
  voice: [],
  stages: [],
  invites: [],
  bans: [],
  audit: [],
  guardian: [],
  readStates: {},
  notif: [],
  slowmode: {},
});

export function addSpace(
  db: LocalSpacesDb,
  { space, roles, channels }: { space: Space; roles: SpaceRole[]; channels: SpaceChannel[] },
  members: SpaceMember[],
): void {
  space.memberCount = members.length;
  db.spaces[space.id] = space;
  db.roles[space.id] = roles;
  db.channels[space.id] = channels;
  db.members[space.id] = members;
}

export function addMessage(db: LocalSpacesDb, message: SpaceMessage): void {
  db.messages[message.channelId] = [...(db.messages[message.channelId] ?? []), message];
}

/** Adds a message as the newest of its channel, which makes the channel unread. */
export function postMessage(db: LocalSpacesDb, channel: SpaceChannel, message: SpaceMessage): void {
  addMessage(db, message);
  channel.lastMessageId = message.id;
  channel.lastActivityAt = message.createdAt;
}

const keyOf = (userId: string) => `halu_spaces_demo_v2.${userId}`;

export async function loadDb(userId: string): Promise<LocalSpacesDb | null> {
  try {
    const db = JSON.parse((await keyValueStore.getItem(keyOf(userId))) ?? 'null', reviver);
    return db?.meId === userId ? db : null;
  } catch (error) {
    console.warn('[Spaces] failed to load demo db, reseeding', error);
    return null;
  }
}

export function saveDb(db: LocalSpacesDb): void {
  // Ignore errors. The data stays in memory, and the next change saves it again.
  keyValueStore.setItem(keyOf(db.meId), JSON.stringify(db, replacer)).catch(() => {});
}

// JSON has no bigint, which permissions are.
const replacer = (_key: string, value: unknown) =>
  typeof value === 'bigint' ? { $big: value.toString() } : value;
const reviver = (_key: string, value: { $big?: unknown } | null) =>
  typeof value?.$big === 'string' ? BigInt(value.$big) : value;
