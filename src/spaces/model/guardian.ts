import { foldText } from '@/core/foldText';
import { WEB_URL } from '@/core/webUrl';
import { parseMentions } from './markup';

export type GuardianKind = 'keyword' | 'invites' | 'links' | 'mention_spam';

/** A rule by which a space refuses messages. */
export interface GuardianRule {
  id: string;
  spaceId: string;
  name: string;
  kind: GuardianKind;
  keywords: string[];
  mentionLimit?: number | null;
  enabled: boolean;
  exemptRoleIds: string[];
}

export const DEFAULT_MENTION_LIMIT = 5;

/** The beginnings of invite links, without "https://": our own, and the hosts from the setting. */
export const INVITE_LINKS = [
  'halu://s/',
  ...(WEB_URL ? [`${WEB_URL.replace(/^\w+:\/\//, '')}/s/`] : []),
  ...(process.env.EXPO_PUBLIC_OTHER_INVITE_HOSTS?.match(/[^\s,]+/g) ?? []).map(
    (host) => `${host}/`,
  ),
];

/** The first rule that the text breaks, for somebody with these roles. */
export const findBrokenRule = (
  rules: GuardianRule[],
  roleIds: string[],
  text: string,
): GuardianRule | undefined =>
  rules.find(
    (rule) =>
      rule.enabled && !rule.exemptRoleIds.some((id) => roleIds.includes(id)) && breaks(text, rule),
  );

function breaks(text: string, { kind, keywords, mentionLimit }: GuardianRule): boolean {
  switch (kind) {
    case 'keyword':
      return containsAny(text, keywords);
    case 'invites':
      return containsAny(text, INVITE_LINKS);
    case 'links':
      return containsAny(text, ['http://', 'https://']);
    case 'mention_spam':
      return parseMentions(text).users.length > (mentionLimit ?? DEFAULT_MENTION_LIMIT);
  }
}

function containsAny(text: string, parts: string[]): boolean {
  const folded = foldText(text);
  return parts.some((part) => part !== '' && folded.includes(foldText(part)));
}
