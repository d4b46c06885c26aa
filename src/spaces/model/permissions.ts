/** A set of permissions. A bigint, because bit operators cut numbers off at 32 bits. */
export type PermissionBits = bigint;

/** Never change these numbers, because every stored role and overwrite contains them. */
export const P = {
  CREATE_INVITE: 1n << 0n,
  KICK_MEMBERS: 1n << 1n,
  BAN_MEMBERS: 1n << 2n,
  ADMINISTRATOR: 1n << 3n,
  MANAGE_CHANNELS: 1n << 4n,
  MANAGE_SPACE: 1n << 5n,
  ADD_REACTIONS: 1n << 6n,
  VIEW_AUDIT_LOG: 1n << 7n,
  PRIORITY_SPEAKER: 1n << 8n,
  STREAM: 1n << 9n,
  VIEW_CHANNEL: 1n << 10n,
  SEND_MESSAGES: 1n << 11n,
  SEND_TTS_MESSAGES: 1n << 12n,
  MANAGE_MESSAGES: 1n << 13n,
  EMBED_LINKS: 1n << 14n,
  ATTACH_FILES: 1n << 15n,
  READ_MESSAGE_HISTORY: 1n << 16n,
  MENTION_EVERYONE: 1n << 17n,
  USE_EXTERNAL_EMOJIS: 1n << 18n,
  VIEW_INSIGHTS: 1n << 19n,
  CONNECT: 1n << 20n,
  SPEAK: 1n << 21n,
  MUTE_MEMBERS: 1n << 22n,
  DEAFEN_MEMBERS: 1n << 23n,
  MOVE_MEMBERS: 1n << 24n,
  USE_VAD: 1n << 25n,
  CHANGE_NICKNAME: 1n << 26n,
  MANAGE_NICKNAMES: 1n << 27n,
  MANAGE_ROLES: 1n << 28n,
  MANAGE_WEBHOOKS: 1n << 29n,
  MANAGE_EXPRESSIONS: 1n << 30n,
  USE_APP_COMMANDS: 1n << 31n,
  REQUEST_TO_SPEAK: 1n << 32n,
  MANAGE_EVENTS: 1n << 33n,
  MANAGE_THREADS: 1n << 34n,
  CREATE_PUBLIC_THREADS: 1n << 35n,
  CREATE_PRIVATE_THREADS: 1n << 36n,
  USE_EXTERNAL_STICKERS: 1n << 37n,
  SEND_MESSAGES_IN_THREADS: 1n << 38n,
  USE_SOUNDBOARD: 1n << 39n,
  MODERATE_MEMBERS: 1n << 40n,
  SEND_VOICE_MESSAGES: 1n << 41n,
  CREATE_POLLS: 1n << 42n,
  PIN_MESSAGES: 1n << 43n,
  BYPASS_SLOWMODE: 1n << 44n,
} as const;

export type PermissionName = keyof typeof P;

export const NONE = 0n;
export const ALL = Object.values(P).reduce((all, bit) => all | bit);

export const DEFAULT_EVERYONE =
  P.VIEW_CHANNEL |
  P.SEND_MESSAGES |
  P.READ_MESSAGE_HISTORY |
  P.ADD_REACTIONS |
  P.EMBED_LINKS |
  P.ATTACH_FILES |
  P.USE_EXTERNAL_EMOJIS |
  P.USE_EXTERNAL_STICKERS |
  P.CREATE_INVITE |
  P.CHANGE_NICKNAME |
  P.CONNECT |
  P.SPEAK |
  P.STREAM |
  P.USE_VAD |
  P.REQUEST_TO_SPEAK |
  P.CREATE_PUBLIC_THREADS |
  P.CREATE_PRIVATE_THREADS |
  P.SEND_MESSAGES_IN_THREADS |
  P.USE_SOUNDBOARD |
  P.SEND_VOICE_MESSAGES |
  P.CREATE_POLLS;

export const MODERATOR_PRESET =
  DEFAULT_EVERYONE |
  P.KICK_MEMBERS |
  P.MANAGE_MESSAGES |
  P.MODERATE_MEMBERS |
  P.MUTE_MEMBERS |
  P.DEAFEN_MEMBERS |
  P.MOVE_MEMBERS |
  P.MANAGE_THREADS |
  P.MANAGE_NICKNAMES |
  P.VIEW_AUDIT_LOG |
  P.PIN_MESSAGES |
  P.BYPASS_SLOWMODE |
  P.MENTION_EVERYONE |
  P.MANAGE_EVENTS |
  P.PRIORITY_SPEAKER;

export const ADMIN_PRESET = MODERATOR_PRESET | P.ADMINISTRATOR;

/** Permissions without effect in a voice or stage channel if `CONNECT` is missing. */
export const VOICE_DEPENDENT =
  P.SPEAK |
  P.STREAM |
  P.MUTE_MEMBERS |
  P.DEAFEN_MEMBERS |
  P.MOVE_MEMBERS |
  P.USE_VAD |
  P.PRIORITY_SPEAKER |
  P.USE_SOUNDBOARD |
  P.REQUEST_TO_SPEAK;

/** Permissions without effect in a text channel if `SEND_MESSAGES` is missing. */
export const SEND_DEPENDENT =
  P.MENTION_EVERYONE |
  P.ATTACH_FILES |
  P.EMBED_LINKS |
  P.SEND_TTS_MESSAGES |
  P.CREATE_POLLS |
  P.SEND_VOICE_MESSAGES;

export const TIMEOUT_ALLOWED = P.VIEW_CHANNEL | P.READ_MESSAGE_HISTORY;

/** Whether all permissions of the mask are set. */
export const has = (bits: PermissionBits, mask: PermissionBits): boolean => (bits & mask) === mask;

export const toggle = (bits: PermissionBits, mask: PermissionBits, on: boolean): PermissionBits =>
  on ? bits | mask : bits & ~mask;

/** The decimal text that is sent to the server. */
export const permsToString = (bits: PermissionBits): string => bits.toString();

/** An invalid value grants no permissions. */
export function permsFromString(value: string | number | null | undefined): PermissionBits {
  const text = String(value).trim();
  return /^\d+$/.test(text) ? BigInt(text) : NONE;
}
