/*
 * Holds fixed plans from which a new space can be set up: its roles, its channels and what they
 * allow. Small helpers build the repeated pieces, and each template spreads them into flat lists
 * in which roles, parents and special channels are named by key instead of by a real id. A key
 * therefore has to be unique among the roles or channels of its template, and renaming one means
 * changing each reference to it. The helper results and role bases are shared between templates,
 * so treat them as read-only. Lookup by id goes through `getTemplate`, which falls back to the
 * blank plan.
 */
import type { SpaceChannelType, ThreadType } from './channel';
import {
  ADMIN_PRESET,
  DEFAULT_EVERYONE,
  MODERATOR_PRESET,
  NONE,
  P,
  type PermissionBits,
} from './permissions';
import type { SpaceMode, SpaceRole } from './space';

/** The plan for a new space. Its parts refer to each other by their keys. */
export interface SpaceTemplate {
  id: string;
  name: string;
  emoji: string;
  description: string;
  defaultMode: SpaceMode;
  everyonePermissions: PermissionBits;
  /**
   * The key of an entry in `roles`. Templates without roles leave it out.
   */
  creatorRole?: string;
  /** Most senior first. */
  roles: TemplateRole[];
  /** In the order of the sidebar. */
  channels: TemplateChannel[];
  /**
   * Like `afkChannel`, the key of an entry in `channels`, not its name.
   */
  systemChannel?: string;
  afkChannel?: string;
}

/**
 * There is no `position` here, because the order of `roles` expresses seniority. Moving an entry
 * in that list changes who ranks above whom.
 */
export interface TemplateRole extends Omit<SpaceRole, 'id' | 'spaceId' | 'position'> {
  key: string;
}

export interface TemplateChannel {
  key: string;
  type: Exclude<SpaceChannelType, ThreadType>;
  name: string;
  /**
   * The key of the category. `category()` fills it in, so the templates don't write it by hand.
   */
  parent?: string;
  topic?: string;
  overwrites?: TemplateOverwrite[];
  userLimit?: number;
  /** Emojis by tag name. */
  tags?: Record<string, string>;
}

export interface TemplateOverwrite {
  /** The key of a role, or "@everyone". */
  role: string;
  allow: PermissionBits;
  deny: PermissionBits;
}

export const SPACE_ACCENTS = [
  '#D6A657',
  '#1F4E40',
  '#9C5B43',
  '#3F5A73',
  '#5E6B3A',
  '#6B4A5E',
  '#2F5F5F',
  '#4D4A73',
] as const;

/**
 * Touches only the given bits: with `deny` at `NONE`, whatever else the role has in the channel
 * stays as it was.
 */
const allow = (role: string, bits: PermissionBits) => ({ role, allow: bits, deny: NONE });
/**
 * In `computeChannelPermissions` this layer comes before the roles' layer. It takes the bits away
 * even from members whose role grants them in the whole space, and only an overwrite for a role or
 * member brings them back. Administrators and the owner skip overwrites altogether.
 */
const denyAll = (bits: PermissionBits) => ({ role: '@everyone', allow: NONE, deny: bits });

/**
 * Reading, reactions and replies in existing threads are not denied. One array serves several
 * channels, so changing it in place would change them all.
 */
const READ_ONLY = [denyAll(P.SEND_MESSAGES | P.CREATE_PUBLIC_THREADS | P.CREATE_PRIVATE_THREADS)];
const onlyFor = (role: string) => [denyAll(P.VIEW_CHANNEL), allow(role, P.VIEW_CHANNEL)];

/**
 * Returns one flat list with the category first, followed by its channels, each pointing back to
 * it through `parent`. Overwrites on a category do not reach its channels when permissions are
 * computed, since only threads look to their parent. That is why `staff` puts them on every entry
 * and not just on the category.
 */
const category = (key: string, name: string, channels: TemplateChannel[]): TemplateChannel[] => [
  { key, type: 'category', name },
  ...channels.map((channel) => ({ ...channel, parent: key })),
];

/** A category for moderators. It is hidden from all others, with its channels. */
const staff = (channels: TemplateChannel[]): TemplateChannel[] =>
  category('staff', 'Staff', channels).map((channel) => ({
    ...channel,
    overwrites: onlyFor('mod'),
  }));

const PLAIN = { permissions: NONE, hoist: false, mentionable: false };
/**
 * `ADMIN_PRESET` contains `ADMINISTRATOR`, which `computeBasePermissions` turns into `ALL`, so
 * channel overwrites never limit this role.
 */
const ADMIN = {
  key: 'admin',
  name: 'Admin',
  color: 0xe0694a,
  permissions: ADMIN_PRESET,
  hoist: true,
  mentionable: false,
};
/**
 * `staff` refers to the key "mod", so a template that uses `staff` must keep this key.
 */
const MODERATOR = {
  key: 'mod',
  name: 'Moderator',
  color: 0xd6a657,
  permissions: MODERATOR_PRESET,
  hoist: true,
  mentionable: true,
};

const FRIENDS: SpaceTemplate = {
  id: 'friends',
  name: 'Friends',
  emoji: '🎉',
  description: 'Hang out, share clips, jump in voice.',
  defaultMode: 'private',
  everyonePermissions: DEFAULT_EVERYONE,
  systemChannel: 'general',
  roles: [],
  channels: [
    ...category('text', 'Text Channels', [
      { key: 'general', type: 'text', name: 'general', topic: 'Say hi 👋' },
      { key: 'clips', type: 'text', name: 'clips-and-highlights' },
    ]),
    ...category('voice', 'Voice Channels', [
      { key: 'lounge', type: 'voice', name: 'Lounge' },
      { key: 'gaming', type: 'voice', name: 'Gaming' },
    ]),
  ],
};

const GAMING: SpaceTemplate = {
  id: 'gaming',
  name: 'Gaming',
  emoji: '🎮',
  description: 'Squads, LFG, clips and ranked grind.',
  defaultMode: 'private',
  everyonePermissions: DEFAULT_EVERYONE,
  creatorRole: 'admin',
  systemChannel: 'general',
  afkChannel: 'afk',
  roles: [
    { ...ADMIN, icon: '🛡️' },
    { ...MODERATOR, icon: '⚔️' },
    { ...PLAIN, key: 'member', name: 'Member', color: 0x86c09f, selfAssignable: true },
  ],
  channels: [
    ...category('info', 'Information', [
      { key: 'rules', type: 'text', name: 'rules', overwrites: READ_ONLY },
      { key: 'ann', type: 'announcement', name: 'announcements', overwrites: READ_ONLY },
    ]),
    ...category('text', 'Text Channels', [
      { key: 'general', type: 'text', name: 'general' },
      {
        key: 'lfg',
        type: 'text',
        name: 'looking-for-group',
        topic: 'Post your rank + game + time',
      },
      { key: 'clips', type: 'text', name: 'clips' },
    ]),
    ...category('voice', 'Voice', [
      { key: 'lounge', type: 'voice', name: 'Lounge' },
      { key: 'squad1', type: 'voice', name: 'Squad 1', userLimit: 5 },
      { key: 'squad2', type: 'voice', name: 'Squad 2', userLimit: 5 },
      { key: 'afk', type: 'voice', name: 'AFK', overwrites: [denyAll(P.SPEAK)] },
    ]),
    ...staff([{ key: 'modchat', type: 'text', name: 'mod-chat' }]),
  ],
};

const STUDY: SpaceTemplate = {
  id: 'study',
  name: 'Study Group',
  emoji: '📚',
  description: 'Resources, homework help, focus rooms.',
  defaultMode: 'private',
  everyonePermissions: DEFAULT_EVERYONE,
  creatorRole: 'teacher',
  systemChannel: 'general',
  roles: [
    {
      ...MODERATOR,
      key: 'teacher',
      name: 'Teacher',
      color: 0x86c09f,
      icon: '🎓',
      permissions: MODERATOR_PRESET | P.MANAGE_CHANNELS,
    },
    {
      ...PLAIN,
      key: 'student',
      name: 'Student',
      color: 0x8fa7c0,
      mentionable: true,
      selfAssignable: true,
    },
  ],
  channels: [
    ...category('info', 'Info', [
      {
        key: 'resources',
        type: 'text',
        name: 'resources',
        overwrites: [...READ_ONLY, allow('teacher', P.SEND_MESSAGES)],
      },
    ]),
    ...category('text', 'Study', [
      { key: 'general', type: 'text', name: 'general' },
      {
        key: 'help',
        type: 'forum',
        name: 'homework-help',
        topic: 'One post per question. Tag your subject!',
        tags: { Math: '➗', Science: '🔬', Code: '💻', Solved: '✅' },
      },
    ]),
    ...category('voice', 'Rooms', [
      { key: 'room', type: 'voice', name: 'Study Room' },
      { key: 'office', type: 'stage', name: 'Office Hours' },
    ]),
  ],
};

const COMMUNITY: SpaceTemplate = {
  id: 'community',
  name: 'Community',
  emoji: '🌐',
  description: 'Public community with onboarding, stage & forum.',
  defaultMode: 'community',
  everyonePermissions: DEFAULT_EVERYONE & ~P.CREATE_INVITE,
  creatorRole: 'admin',
  systemChannel: 'general',
  roles: [
    { ...ADMIN, icon: '👑' },
    { ...MODERATOR, icon: '🛡️' },
    {
      ...PLAIN,
      key: 'verified',
      name: 'Verified',
      color: 0x86c09f,
      icon: '✔️',
      permissions: P.CREATE_INVITE,
    },
  ],
  channels: [
    ...category('info', 'Start Here', [
      { key: 'welcome', type: 'text', name: 'welcome', overwrites: READ_ONLY },
      { key: 'rules', type: 'text', name: 'rules', overwrites: READ_ONLY },
      { key: 'ann', type: 'announcement', name: 'announcements', overwrites: READ_ONLY },
    ]),
    ...category('chat', 'Community', [
      { key: 'general', type: 'text', name: 'general' },
      { key: 'intro', type: 'text', name: 'introductions', topic: 'Tell us about yourself!' },
      {
        key: 'help',
        type: 'forum',
        name: 'help-forum',
        tags: { Question: '❓', Bug: '🐞', Idea: '💡', Resolved: '✅' },
      },
    ]),
    ...category('voice', 'Voice', [
      { key: 'hangout', type: 'voice', name: 'Hangout' },
      { key: 'townhall', type: 'stage', name: 'Town Hall' },
    ]),
    ...staff([
      { key: 'modchat', type: 'text', name: 'mod-chat' },
      { key: 'modlog', type: 'text', name: 'mod-log' },
    ]),
  ],
};

/**
 * The supporter role has no permissions of its own; the overwrite on "supporters-lounge" is what
 * lets its holders in. Moderators don't see that channel unless they are supporters as well.
 */
const CREATOR: SpaceTemplate = {
  id: 'creator',
  name: 'Creator',
  emoji: '🎨',
  description: 'Updates for fans, feedback forum, live Q&A stage.',
  defaultMode: 'community',
  everyonePermissions: DEFAULT_EVERYONE,
  creatorRole: 'creator',
  systemChannel: 'chat',
  roles: [
    { ...ADMIN, key: 'creator', name: 'Creator', color: 0xc98a6b, icon: '⭐', mentionable: true },
    MODERATOR,
    { ...PLAIN, key: 'supporter', name: 'Supporter', color: 0xd6a657, icon: '💎', hoist: true },
  ],
  channels: [
    ...category('main', 'Main', [
      { key: 'updates', type: 'announcement', name: 'updates', overwrites: READ_ONLY },
      { key: 'chat', type: 'text', name: 'chat' },
      {
        key: 'feedback',
        type: 'forum',
        name: 'feedback',
        tags: { Suggestion: '💡', 'Love it': '❤️' },
      },
      {
        key: 'supporters',
        type: 'text',
        name: 'supporters-lounge',
        overwrites: onlyFor('supporter'),
      },
    ]),
    ...category('live', 'Live', [
      { key: 'qa', type: 'stage', name: 'Live Q&A' },
      { key: 'hang', type: 'voice', name: 'Fan Hangout' },
    ]),
  ],
};

/**
 * The voice channel's key is "gvoice" because "general" is already the key of the text channel
 * that `systemChannel` refers to.
 */
const BLANK: SpaceTemplate = {
  id: 'blank',
  name: 'Start from scratch',
  emoji: '✨',
  description: 'One text and one voice channel.',
  defaultMode: 'private',
  everyonePermissions: DEFAULT_EVERYONE,
  systemChannel: 'general',
  roles: [],
  channels: [
    ...category('text', 'Text Channels', [{ key: 'general', type: 'text', name: 'general' }]),
    ...category('voice', 'Voice Channels', [{ key: 'gvoice', type: 'voice', name: 'General' }]),
  ],
};

export const SPACE_TEMPLATES = [FRIENDS, GAMING, STUDY, COMMUNITY, CREATOR, BLANK];

/**
 * An unknown id yields the blank template instead of an error, so callers can't tell it from a
 * deliberate choice.
 */
export const getTemplate = (id: string): SpaceTemplate =>
  SPACE_TEMPLATES.find((template) => template.id === id) ?? BLANK;
