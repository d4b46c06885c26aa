import { mediaLabel } from './spaceMedia';

export type MarkupToken = { t: TextKind; v: string } | { t: MentionKind; id: string };

type TextKind =
  'text' | 'codeblock' | 'code' | 'bold' | 'strike' | 'spoiler' | 'italic' | 'everyone' | 'link';
type MentionKind = 'role' | 'user' | 'channel';

export interface MentionSet {
  users: string[];
  roles: string[];
  everyone: boolean;
}

/** Functions that return the name to show for an id. */
export type PreviewLookups = Record<MentionKind, (id: string) => string>;

const ROLE = /<@&([\w-]+)>/g;
const USER = /<@([\w-]+)>/g;
const CHANNEL = /<#([\w-]+)>/g;
const ANY_MENTION = new RegExp([ROLE, USER, CHANNEL].map(({ source }) => source).join('|'), 'g');
const SPOILER = /\|\|([^|]+)\|\|/g;

/**
 * If several patterns match at the same place, the first one wins. Each has one group, for the
 * content of its token. No pattern reads past the next mark of its own kind, which keeps the time
 * linear for any text.
 */
const PATTERNS: [MarkupToken['t'], RegExp][] = [
  ['codeblock', /```([\s\S]+?)```/],
  ['code', /`([^`\n]+)`/],
  ['bold', /\*\*([^*]+)\*\*/],
  ['strike', /~~([^~]+)~~/],
  ['spoiler', SPOILER],
  ['italic', /\*([^*\n]+)\*/],
  ['italic', /(?<!\w)_([^_\n]+)_(?!\w)/],
  ['role', ROLE],
  ['user', USER],
  ['channel', CHANNEL],
  ['everyone', /(@everyone|@here)/],
  // A link ends before an invisible direction mark. Otherwise the mark could show the end of the
  // address before its host.
  ['link', /(https?:\/\/[^\s<\u061c\u200e\u200f]+)/],
];
const ANY_MARK = new RegExp(PATTERNS.map(([, { source }]) => source).join('|'), 'g');

/**
 * Invisible characters that reverse the text after them. A link would then show a wrong address.
 */
const TURNS = /[\u202a-\u202e\u2066-\u2069]/g;

/** Splits a text into tokens. Tokens never nest, and marks can't be escaped. */
export function tokenize(written: string): MarkupToken[] {
  const text = written.replace(TURNS, '');
  const tokens: MarkupToken[] = [];
  let end = 0;
  for (const match of text.matchAll(ANY_MARK)) {
    if (match.index > end) tokens.push({ t: 'text', v: text.slice(end, match.index) });
    PATTERNS.forEach(([kind], index) => {
      const value = match[index + 1];
      if (value) tokens.push(tokenOf(kind, value));
    });
    end = match.index + match[0].length;
  }
  if (end < text.length) tokens.push({ t: 'text', v: text.slice(end) });
  return tokens;
}

function tokenOf(t: MarkupToken['t'], value: string): MarkupToken {
  if (t === 'role' || t === 'user' || t === 'channel') return { t, id: value };
  // The first line of a block may name its language.
  return { t, v: t === 'codeblock' ? value.replace(/^\w*\n/, '') : value };
}

/** Includes mentions in code and spoilers. */
export const parseMentions = (text: string): MentionSet => ({
  users: idsIn(text, USER),
  roles: idsIn(text, ROLE),
  everyone: /(^|\s)@(everyone|here)\b/.test(text),
});

const idsIn = (text: string, pattern: RegExp): string[] => [
  ...new Set(Array.from(text.matchAll(pattern), ([, id = '']) => id)),
];

/** The text for quotes, without marks, and with spoilers hidden. */
export function plainPreview(text: string, lookups: PreviewLookups): string {
  const label = mediaLabel(text);
  if (label) return label === 'GIF' ? '🎞️ GIF' : '🏷️ Sticker';
  return withNames(text, lookups)
    .replace(/```[\s\S]*?```/g, '[code]')
    .replace(SPOILER, '▒▒▒▒')
    .replace(/[*_~`]/g, '');
}

/** Replaces mentions by names. Calls `onName` for each of them. */
export function withNames(
  text: string,
  lookups: PreviewLookups,
  onName?: (name: string, token: string) => void,
): string {
  return text.replace(ANY_MENTION, (token, role, user, channel) => {
    const name = channel
      ? `#${lookups.channel(channel)}`
      : `@${role ? lookups.role(role) : lookups.user(user)}`;
    onName?.(name, token);
    return name;
  });
}
