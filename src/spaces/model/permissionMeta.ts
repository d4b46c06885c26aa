/*
 * Describes each permission for the editors that list them: its wording, the heading it stands
 * under, the kinds of channels where it can be overwritten, and whether it is dangerous. All of it
 * is constant data. Nothing here grants or checks a permission; that works on the bits in
 * permissions.ts, to which an entry is tied only by its key. The lists of channel kinds are named
 * once and shared by the entries, so a change to one of them changes every permission that uses
 * it.
 */
import type { PermissionName } from './permissions';

/**
 * The entries below follow the same order of groups, and a new entry belongs beside the others of
 * its group. Being constant, the list also gives the type of an entry's group, so renaming a
 * heading here makes the compiler point to the entries that still use the old one.
 */
export const PERMISSION_GROUPS = [
  'General',
  'Membership',
  'Text',
  'Voice',
  'Stage',
  'Events',
  'Advanced',
] as const;

/** "text" stands for every type of channel with messages. */
export type ChannelKind = 'text' | 'voice' | 'stage';

/**
 * The group and the channel kinds are independent of each other. SEND_MESSAGES stands under "Text"
 * but can be overwritten in voice and stage channels too, and MANAGE_EVENTS stands under "Events"
 * but can be overwritten in voice and stage channels.
 */
export interface PermissionMeta {
  /**
   * The type refuses a key that isn't a permission, but it can't notice one that is missing or
   * listed twice. The test of the permission rules does, by comparing the sorted keys with those
   * of P.
   */
  key: PermissionName;
  /**
   * The text to show, which may differ from the key: STREAM is labelled "Video", and
   * MODERATE_MEMBERS is "Timeout Members". Look entries up by key, so that the wording can change
   * freely.
   */
  label: string;
  /**
   * Written about the members who hold the permission, so "they" and "their" mean those members,
   * as in "Remove members below them".
   */
  description: string;
  /**
   * One of the headings above, derived from the list so that the two can't differ.
   */
  group: (typeof PERMISSION_GROUPS)[number];
  /** The kinds of channels in which an overwrite can change the permission. */
  channel: ChannelKind[];
  /**
   * Left out where it doesn't apply, so a missing value means no. It marks permissions with a wide
   * reach, such as managing roles, banning members, pinging everyone, or ADMINISTRATOR. It is only
   * a hint for whoever shows the entry and restricts nothing by itself.
   */
  dangerous?: boolean;
}

/**
 * With no kind of channel in the list, no overwrite can change the permission. It then comes from
 * the roles alone, as for KICK_MEMBERS or VIEW_AUDIT_LOG.
 */
const SPACE_WIDE: ChannelKind[] = [];
/**
 * Has to name every member of ChannelKind. The compiler won't ask for a new kind to be added here,
 * and the permissions that use this list would then be missing from its channels.
 */
const EVERYWHERE: ChannelKind[] = ['text', 'voice', 'stage'];
/**
 * For what voice and stage channels have in common, such as connecting, video, and muting or
 * moving members.
 */
const ROOMS: ChannelKind[] = ['voice', 'stage'];
/**
 * For what is tied to channels of messages, such as threads, webhooks and slowmode. Sending,
 * reacting and attaching files use EVERYWHERE instead, because they can be overwritten in voice
 * and stage channels as well.
 */
const TEXT: ChannelKind[] = ['text'];
/**
 * For what can't be overwritten on a stage. SPEAK is one of these, along with the soundboard,
 * voice activity, priority speaker and deafening.
 */
const VOICE: ChannelKind[] = ['voice'];
/**
 * The counterpart of the list above. Only REQUEST_TO_SPEAK uses it.
 */
const STAGE: ChannelKind[] = ['stage'];

/** In the order in which the editors list them. */
export const PERMISSION_META: PermissionMeta[] = [
  {
    key: 'VIEW_CHANNEL',
    label: 'View Channels',
    description: 'Lets members see channels and read messages by default.',
    group: 'General',
    channel: EVERYWHERE,
  },
  {
    key: 'MANAGE_CHANNELS',
    label: 'Manage Channels',
    description: 'Create, edit and delete channels.',
    group: 'General',
    channel: EVERYWHERE,
  },
  {
    key: 'MANAGE_ROLES',
    label: 'Manage Roles',
    description: 'Create and edit roles below their highest role, and edit channel permissions.',
    group: 'General',
    channel: EVERYWHERE,
    dangerous: true,
  },
  {
    key: 'MANAGE_EXPRESSIONS',
    label: 'Manage Expressions',
    description: 'Add or remove custom emoji, stickers and sounds.',
    group: 'General',
    channel: SPACE_WIDE,
  },
  {
    key: 'VIEW_AUDIT_LOG',
    label: 'View Audit Log',
    description: 'See a record of who made which changes in this Space.',
    group: 'General',
    channel: SPACE_WIDE,
  },
  {
    key: 'MANAGE_WEBHOOKS',
    label: 'Manage Webhooks',
    description: 'Create, edit and delete webhooks.',
    group: 'General',
    channel: TEXT,
  },
  {
    key: 'MANAGE_SPACE',
    label: 'Manage Space',
    description: 'Change the Space name, icon, banner and settings.',
    group: 'General',
    channel: SPACE_WIDE,
    dangerous: true,
  },
  {
    key: 'VIEW_INSIGHTS',
    label: 'View Insights',
    description: 'See community analytics.',
    group: 'General',
    channel: SPACE_WIDE,
  },
  {
    key: 'CREATE_INVITE',
    label: 'Create Invite',
    description: 'Invite new people to this Space.',
    group: 'Membership',
    channel: EVERYWHERE,
  },
  {
    key: 'CHANGE_NICKNAME',
    label: 'Change Nickname',
    description: 'Change their own nickname in this Space.',
    group: 'Membership',
    channel: SPACE_WIDE,
  },
  {
    key: 'MANAGE_NICKNAMES',
    label: 'Manage Nicknames',
    description: "Change other members' nicknames.",
    group: 'Membership',
    channel: SPACE_WIDE,
  },
  {
    key: 'KICK_MEMBERS',
    label: 'Kick Members',
    description: 'Remove members below them. They can rejoin with an invite.',
    group: 'Membership',
    channel: SPACE_WIDE,
    dangerous: true,
  },
  {
    key: 'BAN_MEMBERS',
    label: 'Ban Members',
    description: 'Permanently remove members below them and delete their recent messages.',
    group: 'Membership',
    channel: SPACE_WIDE,
    dangerous: true,
  },
  {
    key: 'MODERATE_MEMBERS',
    label: 'Timeout Members',
    description: 'Temporarily stop members from chatting, reacting or speaking.',
    group: 'Membership',
    channel: SPACE_WIDE,
    dangerous: true,
  },
  {
    key: 'SEND_MESSAGES',
    label: 'Send Messages',
    description: 'Send messages and create forum posts.',
    group: 'Text',
    channel: EVERYWHERE,
  },
  {
    key: 'SEND_MESSAGES_IN_THREADS',
    label: 'Send Messages in Threads',
    description: 'Reply inside threads.',
    group: 'Text',
    channel: TEXT,
  },
  {
    key: 'CREATE_PUBLIC_THREADS',
    label: 'Create Public Threads',
    description: 'Start threads everyone in the channel can see.',
    group: 'Text',
    channel: TEXT,
  },
  {
    key: 'CREATE_PRIVATE_THREADS',
    label: 'Create Private Threads',
    description: 'Start invite-only threads.',
    group: 'Text',
    channel: TEXT,
  },
  {
    key: 'EMBED_LINKS',
    label: 'Embed Links',
    description: 'Show previews for links they share.',
    group: 'Text',
    channel: EVERYWHERE,
  },
  {
    key: 'ATTACH_FILES',
    label: 'Attach Files',
    description: 'Upload files and media.',
    group: 'Text',
    channel: EVERYWHERE,
  },
  {
    key: 'ADD_REACTIONS',
    label: 'Add Reactions',
    description: 'Add new emoji reactions to messages.',
    group: 'Text',
    channel: EVERYWHERE,
  },
  {
    key: 'USE_EXTERNAL_EMOJIS',
    label: 'Use External Emoji',
    description: 'Use custom emoji from other Spaces.',
    group: 'Text',
    channel: EVERYWHERE,
  },
  {
    key: 'USE_EXTERNAL_STICKERS',
    label: 'Use External Stickers',
    description: 'Use stickers from other Spaces.',
    group: 'Text',
    channel: EVERYWHERE,
  },
  {
    key: 'MENTION_EVERYONE',
    label: 'Mention @everyone, @here and All Roles',
    description: 'Ping everyone, online members, or any role.',
    group: 'Text',
    channel: EVERYWHERE,
    dangerous: true,
  },
  {
    key: 'MANAGE_MESSAGES',
    label: 'Manage Messages',
    description: 'Delete messages by others and pin messages.',
    group: 'Text',
    channel: EVERYWHERE,
  },
  {
    key: 'PIN_MESSAGES',
    label: 'Pin Messages',
    description: 'Pin and unpin messages.',
    group: 'Text',
    channel: TEXT,
  },
  {
    key: 'BYPASS_SLOWMODE',
    label: 'Bypass Slowmode',
    description: 'Ignore slowmode limits.',
    group: 'Text',
    channel: TEXT,
  },
  {
    key: 'MANAGE_THREADS',
    label: 'Manage Threads',
    description: 'Rename, lock, archive and delete threads.',
    group: 'Text',
    channel: TEXT,
  },
  {
    key: 'READ_MESSAGE_HISTORY',
    label: 'Read Message History',
    description: 'Read messages sent before they opened the channel.',
    group: 'Text',
    channel: EVERYWHERE,
  },
  {
    key: 'SEND_TTS_MESSAGES',
    label: 'Send Text-to-Speech Messages',
    description: 'Send /tts messages.',
    group: 'Text',
    channel: TEXT,
  },
  {
    key: 'SEND_VOICE_MESSAGES',
    label: 'Send Voice Messages',
    description: 'Record and send voice messages.',
    group: 'Text',
    channel: EVERYWHERE,
  },
  {
    key: 'CREATE_POLLS',
    label: 'Create Polls',
    description: 'Create polls in channels.',
    group: 'Text',
    channel: EVERYWHERE,
  },
  {
    key: 'CONNECT',
    label: 'Connect',
    description: 'Join voice and stage channels.',
    group: 'Voice',
    channel: ROOMS,
  },
  {
    key: 'SPEAK',
    label: 'Speak',
    description: 'Talk in voice channels.',
    group: 'Voice',
    channel: VOICE,
  },
  {
    key: 'STREAM',
    label: 'Video',
    description: 'Share camera, screen or game streams.',
    group: 'Voice',
    channel: ROOMS,
  },
  {
    key: 'USE_SOUNDBOARD',
    label: 'Use Soundboard',
    description: 'Play sounds from the soundboard.',
    group: 'Voice',
    channel: VOICE,
  },
  {
    key: 'USE_VAD',
    label: 'Use Voice Activity',
    description: 'Talk without push-to-talk.',
    group: 'Voice',
    channel: VOICE,
  },
  {
    key: 'PRIORITY_SPEAKER',
    label: 'Priority Speaker',
    description: 'Lower everyone else’s volume while they talk.',
    group: 'Voice',
    channel: VOICE,
  },
  {
    key: 'MUTE_MEMBERS',
    label: 'Mute Members',
    description: 'Mute others for everyone in voice and stage.',
    group: 'Voice',
    channel: ROOMS,
  },
  {
    key: 'DEAFEN_MEMBERS',
    label: 'Deafen Members',
    description: 'Deafen others in voice.',
    group: 'Voice',
    channel: VOICE,
  },
  {
    key: 'MOVE_MEMBERS',
    label: 'Move Members',
    description: 'Move or disconnect members from voice. Also bypasses user limits.',
    group: 'Voice',
    channel: ROOMS,
  },
  {
    key: 'REQUEST_TO_SPEAK',
    label: 'Request to Speak',
    description: 'Raise their hand on stage.',
    group: 'Stage',
    channel: STAGE,
  },
  {
    key: 'MANAGE_EVENTS',
    label: 'Manage Events',
    description: 'Create, edit and cancel scheduled events.',
    group: 'Events',
    channel: ROOMS,
  },
  {
    key: 'USE_APP_COMMANDS',
    label: 'Use App Commands',
    description: 'Use slash commands from apps.',
    group: 'Advanced',
    channel: EVERYWHERE,
  },
  {
    key: 'ADMINISTRATOR',
    label: 'Administrator',
    description: 'Every permission and bypasses all channel overrides. Dangerous!',
    group: 'Advanced',
    channel: SPACE_WIDE,
    dangerous: true,
  },
];
