import type { Translate } from '@/i18n/translate';
import { toMillis } from '@/messages/format/times';

/** An invite link of a group. */
export interface GroupInvite {
  id: string;
  conversationId: string;
  token: string;
  createdAt: string;
  /** Null means never. */
  expiresAt: string | null;
  /** Null means that any number of people can use the link. */
  maxUses: number | null;
  uses: number;
  requiresApproval: boolean;
  revokedAt: string | null;
}

const OUTCOMES = [
  'joined',
  'already_member',
  'requested',
  'already_requested',
  'following',
  'revoked',
  'expired',
  'full',
  'group_full',
  'rate_limited',
  'invalid',
] as const;
/** The result of using an invite. */
export type InviteStatus = (typeof OUTCOMES)[number];

export const INVITE_TOKEN_RE = /^[A-Za-z0-9_-]{22,64}$/;

/** In seconds; null for never. */
export const INVITE_EXPIRY_CHOICES = [3600, 86_400, 604_800, null];
/** Null for no limit. */
export const INVITE_MAX_USES_CHOICES = [1, 10, 100, null];

/** The pattern below would take minutes for a long text that is not a link. */
const MAX_LINK_LENGTH = 2048;
const LINK =
  /^(?:([a-z][a-z0-9+.-]*):\/\/\/?)?([^/?#]*)\/?(?:.*?\/)?join\/([A-Za-z0-9_-]+)\/?(?:[?#].*)?$/i;
/** The app's own URL scheme, and the schemes that open development builds. */
const APP_SCHEMES = ['halu', 'exp', 'exps'];

export const isValidInviteToken = (value: unknown): boolean =>
  typeof value === 'string' && INVITE_TOKEN_RE.test(value);

/**
 * Returns "halu.example:8080" for "https://Halu.example:8080/", and null if it is not a web host.
 */
export function normalizeInviteHost(host: string | null | undefined): string | null {
  const bare = (host ?? '')
    .trim()
    .replace(/^https?:\/\//i, '')
    .replace(/\/+$/, '');
  return /^[a-z0-9.-]+(:\d+)?$/i.test(bare) && bare.includes('.') ? bare.toLowerCase() : null;
}

/** Without a host, the link can only be opened by the app. */
export function buildInviteUrl(token: string, host?: string | null): string {
  if (!isValidInviteToken(token)) throw new Error('Invalid invite token');
  const webHost = normalizeInviteHost(host);
  return webHost ? `https://${webHost}/join/${token}` : `halu://join/${token}`;
}

/**
 * Returns the token of a pasted or opened link. If a host is given, links to other hosts return
 * null.
 */
export function parseInviteLink(
  text: string | null | undefined,
  host?: string | null,
): string | null {
  const link = (text ?? '').trim();
  if (isValidInviteToken(link)) return link;
  if (link.length > MAX_LINK_LENGTH) return null;
  const [, scheme = '', authority = '', token = ''] = LINK.exec(link) ?? [];
  if (!isValidInviteToken(token)) return null;
  if (APP_SCHEMES.includes(scheme.toLowerCase())) return token;
  if (!['', 'http', 'https'].includes(scheme.toLowerCase())) return null;
  const ownHost = normalizeInviteHost(host);
  const isForeign = ownHost && authority && authority.toLowerCase() !== ownHost;
  return isForeign ? null : token;
}

/** Every status without a text of its own, even "valid", reads like an invalid invite. */
export const inviteStatusText = (t: Translate, status: string): string =>
  t(`join.status_${OUTCOMES.find((outcome) => outcome === status) ?? 'invalid'}`);

export const expiryFromNow = (seconds: number | null, now = Date.now()): string | null =>
  seconds === null ? null : new Date(now + seconds * 1000).toISOString();

export function inviteState(
  { revokedAt, expiresAt, maxUses, uses }: GroupInvite,
  now = Date.now(),
): 'active' | 'revoked' | 'expired' | 'full' {
  if (revokedAt) return 'revoked';
  if (toMillis(expiresAt) <= now) return 'expired';
  return maxUses === null || uses < maxUses ? 'active' : 'full';
}
