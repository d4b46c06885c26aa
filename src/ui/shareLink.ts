import { Share } from 'react-native';
import { t } from '@/i18n/translate';
import { copyText } from '@/platform/clipboard';
import { notify } from './dialogs';

/** Hands a link to another app; where there is no sheet for that, it is copied. */
export async function shareLink(url: string, title: string): Promise<void> {
  try {
    await Share.share({ message: `${title}\n${url}`, title });
  } catch (error) {
    // The person closed the sheet, which only browsers report as a failure.
    if (error instanceof Error && error.name === 'AbortError') return;
    await copyLink(url);
  }
}

export async function copyLink(url: string): Promise<void> {
  await copyText(url);
  notify(t('groups.linkCopied'), url);
}
