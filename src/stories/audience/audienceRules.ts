import type { UserSummary } from '@/core/storage/conversationRecord';
import { isOneOf } from '@/messages/format/untrusted';

export const AUDIENCES = ['contacts', 'contacts_except', 'only'] as const;

/** Both lists of people are kept, whichever audience is chosen. */
export interface StoryPrivacy {
  audience: (typeof AUDIENCES)[number];
  exceptUserIds: string[];
  onlyUserIds: string[];
  /** Authors whose stories are muted and come last. */
  mutedUserIds: string[];
}

export type PeopleList = Exclude<keyof StoryPrivacy, 'audience'>;

/**
 * One change by the person. It can be applied on top of changes that their other devices have made.
 */
export type PrivacyChange =
  Pick<StoryPrivacy, 'audience'> | { list: PeopleList; userId: string; isIn: boolean };

/** Somebody with whom the person has a direct chat. */
export type StoryContact = Pick<UserSummary, 'id' | 'displayName'>;

export const DEFAULT_PRIVACY: StoryPrivacy = {
  audience: 'contacts',
  exceptUserIds: [],
  onlyUserIds: [],
  mutedUserIds: [],
};

/** Reads the settings from a row of the backend or from the device's storage. */
export function normalizePrivacy(value: unknown): StoryPrivacy {
  const fields: Record<string, unknown> = Object(value);
  return {
    audience: isOneOf(fields.audience, AUDIENCES) ? fields.audience : 'contacts',
    exceptUserIds: idsIn(fields.exceptUserIds ?? fields.except_user_ids),
    onlyUserIds: idsIn(fields.onlyUserIds ?? fields.only_user_ids),
    mutedUserIds: idsIn(fields.mutedUserIds ?? fields.muted_user_ids),
  };
}

const idsIn = (list: unknown): string[] =>
  Array.isArray(list) ? [...new Set(list.filter((id) => id && typeof id === 'string'))] : [];

export const withChanges = (privacy: StoryPrivacy, changes: PrivacyChange[]): StoryPrivacy =>
  changes.reduce(withChange, privacy);

function withChange(privacy: StoryPrivacy, change: PrivacyChange): StoryPrivacy {
  if ('audience' in change) return { ...privacy, ...change };
  const others = privacy[change.list].filter((id) => id !== change.userId);
  return { ...privacy, [change.list]: change.isIn ? [...others, change.userId] : others };
}

/** Returns the people who get a new story. The backend drops those whom it may not reach. */
export function resolveAudience(
  contactIds: string[],
  { audience, exceptUserIds, onlyUserIds }: StoryPrivacy,
  ownUserId: string,
): string[] {
  const contacts = idsIn(contactIds).filter((id) => id !== ownUserId);
  if (audience === 'only') return contacts.filter((id) => onlyUserIds.includes(id));
  return audience === 'contacts' ? contacts : contacts.filter((id) => !exceptUserIds.includes(id));
}
