import { WEB_URL } from '@/core/webUrl';
import { t } from '@/i18n/translate';
import { shareOrCopy } from './shareOrCopy';

/** Without a web address, an invitation has no link. */
export const canInvite = WEB_URL !== '';

export const inviteFriend = (): Promise<void> =>
  shareOrCopy(t('contacts.invite'), t('contacts.inviteMessage', { url: WEB_URL }), {
    title: t('contacts.inviteCopied'),
    body: t('contacts.inviteCopiedBody'),
  });
