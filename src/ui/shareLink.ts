import { Share, type ShareContent } from 'react-native';
import { t } from '@/i18n/translate';
import { copyText } from '@/platform/system/clipboard';
import { notify } from './dialogs';

/** Opens the system's sheet for sharing. Returns false if there is none. */
export async function shareText(content: ShareContent): Promise<boolean> {
  try {
    await Share.share(content);
    return true;
  } catch (error) {
    // The person closed the sheet, which only browsers report as a failure.
    return error instanceof Error && error.name === 'AbortError';
  }
}

/** Shares a link, or copies it if it can't be shared. */
export async function shareLink(url: string, title: string): Promise<void> {
  if (!(await shareText({ message: `${title}\n${url}`, title }))) await copyLink(url);
}

export async function copyLink(url: string): Promise<void> {
  try {
    await copyText(url);
    notify(t('groups.linkCopied'), url);
  } catch {
    // Show the link, so that the person can copy it by hand.
    notify(t('groups.copy'), url);
  }
}
