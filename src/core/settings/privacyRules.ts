/*
 * Defines the privacy settings of an account, and the decisions that follow from them. Rows of the
 * backend pass through `fromRow`, which never throws and fills gaps with the defaults, while
 * changes pass through `toRow`, which refuses an invalid audience or timer. Both go by the same
 * table of columns. The remaining functions are pure: they take the settings as an argument and
 * say what may be sent, shown or applied to a chat.
 */
import type { Row } from '@schema';
import type { MessageStatus } from '@/core/storage/messageRecord';
import { DISAPPEARING_OPTIONS } from './disappearingTimer';

export type LastSeenAudience = 'everyone' | 'contacts' | 'nobody';

/** Settings that apply to all devices of the account. */
export interface PrivacySettings {
  readReceipts: boolean;
  typingIndicators: boolean;
  lastSeen: LastSeenAudience;
  showOnline: boolean;
  /** Timer of new chats. 0 if messages don't disappear. */
  defaultDisappearingSeconds: number;
  notificationPreviews: boolean;
}

export const DEFAULT_PRIVACY: PrivacySettings = {
  readReceipts: true,
  typingIndicators: true,
  lastSeen: 'everyone',
  showOnline: true,
  defaultDisappearingSeconds: 0,
  notificationPreviews: false,
};

export const DEFAULT_DISAPPEARING_OPTIONS = DISAPPEARING_OPTIONS;

export const LAST_SEEN_OPTIONS = [
  { value: 'everyone', label: 'Everyone', description: 'Anyone on Halu' },
  { value: 'contacts', label: 'My contacts', description: 'People you have a direct chat with' },
  {
    value: 'nobody',
    label: 'Nobody',
    description: "You won't see other people's last seen either",
  },
] as const;

/**
 * A default timer of exactly 365 days, which is 31,536,000 seconds, is still valid.
 */
const MAX_TIMER_SECONDS = 365 * 86_400;

/** Columns of the backend's table `user_settings`. */
const COLUMNS: Record<keyof PrivacySettings, keyof Row<'user_settings'>> = {
  readReceipts: 'read_receipts',
  typingIndicators: 'typing_indicators',
  lastSeen: 'last_seen',
  showOnline: 'show_online',
  defaultDisappearingSeconds: 'default_disappearing_seconds',
  notificationPreviews: 'notification_previews',
};
/**
 * Reading and writing both loop over these fields, so a setting takes part in them as soon as it
 * has a column.
 */
const FIELDS = Object.keys(COLUMNS) as (keyof PrivacySettings)[];

export const SETTINGS_COLUMNS = Object.values(COLUMNS).join(', ');

/**
 * Numbers in strings are refused, because `Number.isInteger('300')` is false. 0 is valid and means
 * that messages stay.
 */
export const isValidDisappearingSeconds = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= 0 && Number(value) <= MAX_TIMER_SECONDS;

const isSwitch = (value: unknown) => typeof value === 'boolean';
const IS_VALID: Record<keyof PrivacySettings, (value: unknown) => boolean> = {
  readReceipts: isSwitch,
  typingIndicators: isSwitch,
  // Offered choices are also the accepted ones. If one is removed from the list, rows that contain
  // it are read as the default, 'everyone'.
  lastSeen: (value) => LAST_SEEN_OPTIONS.some((option) => option.value === value),
  showOnline: isSwitch,
  defaultDisappearingSeconds: isValidDisappearingSeconds,
  notificationPreviews: isSwitch,
};

/** Uses the defaults for values that are missing, or that only a newer version understands. */
export function fromRow(row: Record<string, unknown> | null): PrivacySettings {
  // An empty array makes `flatMap` leave the field out, so the default below stays. Without a row,
  // each value is undefined and fails its check, which gives the defaults alone.
  const chosen = FIELDS.flatMap((field) => {
    const value = row?.[COLUMNS[field]];
    return IS_VALID[field](value) ? [[field, value]] : [];
  });
  return { ...DEFAULT_PRIVACY, ...Object.fromEntries(chosen) };
}

export function toRow(settings: Partial<PrivacySettings>): Partial<Row<'user_settings'>> {
  // Fields that are left out get no column, so an update doesn't overwrite what another device has
  // stored there. False and 0 count as given.
  const given = FIELDS.filter((field) => settings[field] !== undefined);
  if (given.includes('lastSeen') && !IS_VALID.lastSeen(settings.lastSeen))
    throw new Error('Invalid last seen setting');
  if (
    given.includes('defaultDisappearingSeconds') &&
    !isValidDisappearingSeconds(settings.defaultDisappearingSeconds)
  )
    throw new Error('Invalid timer');
  return Object.fromEntries(given.map((field) => [COLUMNS[field], settings[field]]));
}

/** Without read receipts, others are told only that the message has arrived. */
export const receiptKindToSend = <Kind extends string>(
  kind: Kind,
  settings: PrivacySettings,
): Kind | 'delivered' => (kind === 'read' && !settings.readReceipts ? 'delivered' : kind);

/** People who send no read receipts don't see any either. */
export const visibleStatus = (status: MessageStatus, settings: PrivacySettings): MessageStatus =>
  receiptKindToSend(status, settings);

export const mayBroadcastTyping = (settings: PrivacySettings): boolean =>
  settings.typingIndicators === true;

export const mayShareOnline = (settings: PrivacySettings): boolean => settings.showOnline === true;

/** In seconds. Null if the chat's timer doesn't change. */
export function defaultTimerForNewChat(
  { defaultDisappearingSeconds: seconds }: PrivacySettings,
  { hasMessages, currentTimerSeconds }: { hasMessages: boolean; currentTimerSeconds: number },
): number | null {
  // A default of 0 gives null rather than 0, because there is no timer to set.
  if (!isValidDisappearingSeconds(seconds) || seconds === 0) return null;
  // A timer that the chat already has wins: with a default of 86,400 and a current timer of 300,
  // the result is null and 300 stays.
  return hasMessages || currentTimerSeconds > 0 ? null : seconds;
}
