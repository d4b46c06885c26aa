import { Share, type ShareContent } from 'react-native';
import { t } from '@/i18n/translate';
import { copyText } from '@/platform/system/clipboard';
import { notify } from './dialogs';

/** Hands a text to another app; false where there is no sheet for that. */
export async function shareText(content: ShareContent): Promise<boolean> {
  try {
    await Share.share(content);
    return true;
  } catch (error) {
    // The person closed the sheet, which only browsers report as a failure.
    return error instanceof Error && error.name === 'AbortError';
  }
}

/** Where it cannot be shared, it is copied. */
export async function shareLink(url: string, title: string): Promise<void> {
  if (!(await shareText({ message: `${title}\n${url}`, title }))) await copyLink(url);
}

export async function copyLink(url: string): Promise<void> {
  try {
    await copyText(url);
    notify(t('groups.linkCopied'), url);
  } catch {
    // Then the person can copy it by hand.
    notify(t('groups.copy'), url);
  }
}
