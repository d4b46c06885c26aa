/*
 * Turns the text before the caret into mention suggestions, and converts between names as written
 * and the tokens that are sent. `triggerAt` finds a sign and a query at the caret, and
 * `suggestionsFor` matches that query against the channels of a space, or against its members,
 * roles and crowd words. Each suggestion pairs a visible `insert` with a `token`. A map of such
 * pairs lets `withMentionTokens` put the tokens in, and `asWritten` builds a map of the same shape
 * on the way back.
 */
import { foldText, textMatcher } from '@/core/foldText';
import type { Translate } from '@/i18n/translate';
import { isThread } from '../../model/channel';
import { type PreviewLookups, withNames } from '../../model/markup';
import { roleColorHex } from '../../model/permissionRules';
import type { SpaceUser } from '../../model/space';
import { memberDisplay } from '../../state/selectors';
import type { SpaceData } from '../../state/spacesState';

/** A mention that is being typed. */
export interface Trigger {
  sign: '@' | '#';
  /** The text after the sign, folded by `foldText`. */
  query: string;
  /** Index of the sign in the text. */
  position: number;
}

export interface MentionSuggestion {
  kind: 'user' | 'role' | 'channel' | 'everyone';
  label: string;
  sub?: string;
  /** The text that the writer sees. `token` is sent instead. */
  insert: string;
  token: string;
  color?: string;
  userId?: string;
}

export interface Candidates {
  spaceId: string;
  data: SpaceData;
  users: Record<string, SpaceUser>;
  mayMentionEveryone: boolean;
}

const MAX_SUGGESTIONS = 8;
/**
 * The inside of a character class, so it needs brackets around it and the `u` flag.
 */
const IN_WORD = '\\p{L}\\p{M}\\p{N}_';
/**
 * The sign must start the text or follow white space, so `a@b` opens nothing. `$` ties the query
 * to the caret, and a query of more than 32 characters no longer matches.
 */
const TRIGGER = new RegExp(`(?:^|\\s)([@#])([${IN_WORD}.-]{0,32})$`, 'u');

export function triggerAt(text: string, caret: number): Trigger | null {
  const [, sign, query = ''] = TRIGGER.exec(text.slice(0, caret)) ?? [];
  if (sign !== '@' && sign !== '#') return null;
  return {
    sign,
    query: foldText(query),
    position: Math.min(caret, text.length) - query.length - 1,
  };
}

export function suggestionsFor(
  t: Translate,
  { sign, query }: Trigger,
  among: Candidates,
): MentionSuggestion[] {
  const matches = textMatcher(query);
  // The order matters because the list is cut at the end: eight matching members leave no room for
  // roles or crowd words.
  const all =
    sign === '#'
      ? channels(t, matches, among)
      : [...members(t, matches, among), ...roles(t, matches, among), ...crowds(t, query, among)];
  return all.slice(0, MAX_SUGGESTIONS);
}

type Matches = ReturnType<typeof textMatcher>;

const channels = (t: Translate, matches: Matches, { data }: Candidates): MentionSuggestion[] =>
  data.channels
    .filter(({ type, name }) => type !== 'category' && !isThread(type) && matches(name))
    .map(({ id, type, name }) => ({
      kind: 'channel',
      label: name,
      sub: t(`spaces.ui.type.${type}`, { defaultValue: '' }),
      insert: `#${name}`,
      token: `<#${id}>`,
    }));

function members(t: Translate, matches: Matches, { data, users }: Candidates): MentionSuggestion[] {
  const found: MentionSuggestion[] = [];
  for (const { userId, nickname } of data.members) {
    const user = users[userId];
    // A nickname takes the place of the display name here, so a member who has one is not found by
    // display name, only by nickname or username.
    if (!matches(nickname || user?.displayName) && !matches(user?.username)) continue;
    const { name, color } = memberDisplay(userId, data, users, t('spaces.ui.unknown'));
    found.push({
      kind: 'user',
      label: name,
      sub: user?.username,
      insert: `@${name}`,
      token: `<@${userId}>`,
      color,
      userId,
    });
    if (found.length === MAX_SUGGESTIONS) break;
  }
  return found;
}

/**
 * The role whose id equals the space id is left out. `mayMentionEveryone` also admits roles that
 * are not mentionable.
 */
const roles = (
  t: Translate,
  matches: Matches,
  { spaceId, data, mayMentionEveryone }: Candidates,
): MentionSuggestion[] =>
  data.roles
    .filter(
      ({ id, name, mentionable }) =>
        id !== spaceId && (mentionable || mayMentionEveryone) && matches(name),
    )
    .map(({ id, name, color }) => ({
      kind: 'role',
      label: name,
      sub: t('spaces.composer.role'),
      insert: `@${name}`,
      token: `<@&${id}>`,
      color: roleColorHex(color),
    }));

const crowds = (
  t: Translate,
  query: string,
  { mayMentionEveryone }: Candidates,
): MentionSuggestion[] =>
  (['everyone', 'here'] as const)
    .filter((word) => mayMentionEveryone && word.startsWith(query))
    .map((word) => ({
      kind: 'everyone',
      label: `@${word}`,
      sub: t(`spaces.composer.notify_${word}`),
      insert: `@${word}`,
      token: `@${word}`,
    }));

/**
 * Replaces whole names with their tokens. Does so in one pass, because the id in a token may begin
 * like another member's name.
 */
export function withMentionTokens(text: string, tokensByInsert: Record<string, string>): string {
  const inserts = Object.keys(tokensByInsert)
    .sort((a, b) => b.length - a.length)
    .map((insert) => insert.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'));
  if (inserts.length === 0) return text;
  const chosen = new RegExp(`(?<![${IN_WORD}])(?:${inserts.join('|')})(?![${IN_WORD}])`, 'gu');
  return text.replace(chosen, (insert) => tokensByInsert[insert] ?? insert);
}

/**
 * Returns a sent text with names instead of tokens, for editing. Keeps the tokens if the names
 * could not be turned back into the same text.
 */
export function asWritten(content: string, lookups: PreviewLookups) {
  const tokensByInsert: Record<string, string> = {};
  const text = withNames(content, lookups, (name, token) => {
    tokensByInsert[name] = token;
  });
  // If two ids share a name, the map holds only one of their tokens. The text then converts back
  // differently, and the content is returned as it was.
  return withMentionTokens(text, tokensByInsert) === content
    ? { text, tokensByInsert }
    : { text: content, tokensByInsert: {} };
}
