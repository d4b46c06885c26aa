import type { PermissionOverwrite, SpaceChannel } from '../../model/channel';
import type { DiscoverableSpace, InvitePreview } from '../../model/invite';
import type { ReadState, SpaceMessage } from '../../model/message';
import { permsFromString, permsToString } from '../../model/permissions';
import type { Space, SpaceMember, SpaceRole, SpaceSnapshot, SpaceUser } from '../../model/space';
import type { SpaceStage, VoiceState } from '../../model/voice';
import type { SpacesEvent } from '../spacesEvents';

// The server sends records in the app's own format, except for the following types.

export type WireRole = Omit<SpaceRole, 'permissions'> & { permissions: string };

export type WireChannel = Omit<SpaceChannel, 'overwrites'> & {
  overwrites: (Pick<PermissionOverwrite, 'type' | 'id'> & { allow: string; deny: string })[];
};

/** Without the status, which members get only through presence. */
export type WireUser = Omit<SpaceUser, 'status' | 'activity'>;

export type WireMessage = Omit<SpaceMessage, 'content' | 'attachments'> & {
  content: string | null;
  ciphertext: string | null;
  keyVersion: number | null;
  /** As the sender wrote them, unchecked. */
  attachments: unknown;
  /** The author and mentioned people, if they have left the space. */
  formerMembers: WireUser[];
};

export type WireSnapshot = Omit<SpaceSnapshot, 'roles' | 'channels' | 'users'> & {
  roles: WireRole[];
  channels: WireChannel[];
  users: WireUser[];
  views: string[];
};

type WireEvent =
  | Exclude<SpacesEvent, { type: 'channel.upsert' | 'role.upsert' | 'member.upsert' }>
  | { type: 'channel.upsert'; channel: WireChannel }
  | { type: 'role.upsert'; role: WireRole }
  | { type: 'member.upsert'; member: SpaceMember; user?: WireUser };

/** Events on topics where only the server can send. */
export type WireNews = { spaceId: string } & (
  | WireEvent
  /** The person has joined the space, maybe on another device. */
  | { type: 'space.joined' }
  /** A hidden channel or its stage has changed. `revision` is set if nothing else has changed. */
  | { type: 'channel.changed'; channelId: string; revision?: number }
  | { type: 'key.wanted'; isMine?: true }
  | { type: 'key.shared' }
);

// Declared here and not in the schema's own list, because the server's functions can't import the
// app's types.
declare module '@schema' {
  interface Answers {
    space_accept_invite: Space;
    space_create: Space;
    space_create_channel: WireChannel;
    space_create_role: WireRole;
    space_create_thread: WireChannel;
    space_get_channels: { channels: WireChannel[]; stages: SpaceStage[] };
    space_get_messages: WireMessage[];
    space_get_named_messages: WireMessage[];
    space_get_read_states: ReadState[];
    space_get_snapshot: WireSnapshot | null;
    space_join_discoverable: Space;
    space_join_voice: { state: VoiceState };
    space_list_discoverable: DiscoverableSpace[];
    space_list_mine: (Space & { views: string[] })[];
    space_member_devices: {
      keyVersion: number;
      isMade: boolean;
      /** The calling device lacks the key, and only other devices of the same person have it. */
      isOnlyMine: boolean;
      lacking: { deviceId: string; userId: string; publicKey: string }[];
    };
    space_of_channel: Space | null;
    space_preview_invite: InvitePreview | null;
    space_search_messages: WireMessage[];
    space_send_message: WireMessage;
  }
}

export function toEvent(event: WireEvent, toUser: (user: WireUser) => SpaceUser): SpacesEvent {
  switch (event.type) {
    case 'channel.upsert':
      return { ...event, channel: toChannel(event.channel) };
    case 'role.upsert':
      return { ...event, role: toRole(event.role) };
    case 'member.upsert':
      return { ...event, user: event.user && toUser(event.user) };
    default:
      return event;
  }
}

export const toRole = (role: WireRole): SpaceRole => ({
  ...role,
  permissions: permsFromString(role.permissions),
});

export const toChannel = (channel: WireChannel): SpaceChannel => ({
  ...channel,
  overwrites: channel.overwrites.map(({ type, id, allow, deny }) => ({
    type,
    id,
    allow: permsFromString(allow),
    deny: permsFromString(deny),
  })),
});

/** Converts a record to JSON, with permissions as decimal strings. */
export const toWire = (record: object) =>
  JSON.parse(
    JSON.stringify(record, (_, value) =>
      typeof value === 'bigint' ? permsToString(value) : value,
    ),
  );

/** Converts a time from a table into the format that the records use. */
export const isoTime = (time: string): string => new Date(time).toISOString();
