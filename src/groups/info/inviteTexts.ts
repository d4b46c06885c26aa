/*
 * Turns an invite's limits, use count and state into translated texts, both for the choices of a
 * new invite and for the caption of an existing one.
 */
import dayjs from 'dayjs';
import type { Translate } from '@/i18n/translate';
import { toMillis } from '@/messages/format/times';
import { facts } from '../facts';
import { type GroupInvite, inviteState } from '../inviteLinks';

/**
 * Only null means never; 0 would read as 0 hours. 3600 gives 1 hour, 86,400 is already 1 day and
 * 604,800 gives 7 days. Values between whole units would show a fraction.
 */
export function expiryLabel(t: Translate, seconds: number | null): string {
  if (seconds === null) return t('groups.never');
  if (seconds < 86_400) return t('groups.hours', { count: seconds / 3600 });
  return t('groups.days', { count: seconds / 86_400 });
}

export const usesLabel = (t: Translate, uses: number | null): string =>
  uses === null ? t('groups.noLimit') : t('groups.people', { count: uses });

export function inviteCaption(t: Translate, invite: GroupInvite, now: number): string {
  const { uses, maxUses, expiresAt, requiresApproval } = invite;
  return facts(
    t(`groups.state_${inviteState(invite, now)}`),
    maxUses === null
      ? t('groups.used', { count: uses })
      : t('groups.usedOf', { uses, max: maxUses }),
    expiresAt
      ? t('groups.expires', { date: dayjs(toMillis(expiresAt)).format('D MMM, HH:mm') })
      : t('groups.neverExpires'),
    requiresApproval && t('groups.needsApproval'),
  );
}
