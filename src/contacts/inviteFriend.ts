import { WEB_URL } from '@/core/webUrl';
import { t } from '@/i18n/translate';
import { copyText } from '@/platform/system/clipboard';
import { notify } from '@/ui/dialogs';
import { shareText } from '@/ui/shareLink';

/** Without an address an invitation leads nowhere. */
export const canInvite = WEB_URL !== '';

export async function inviteFriend(): Promise<void> {
  const message = t('contacts.inviteMessage', { url: WEB_URL });
  if (await shareText({ message })) return;
  try {
    await copyText(message);
    notify(t('contacts.inviteCopied'), t('contacts.inviteCopiedBody'));
  } catch {
    // Then the person can copy it by hand.
    notify(t('contacts.invite'), message);
  }
}
