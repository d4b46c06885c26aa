/*
 * Copies a text to the clipboard and reports the result as a toast, using `getState` because no
 * component is involved.
 */
import { t } from '@/i18n/translate';
import { copyText } from '@/platform/system/clipboard';
import { useSpacesStore } from '../state/spacesStore';

/** Copies, and shows `copiedText` only if that worked. */
export async function setString(text: string, copiedText: string): Promise<void> {
  const { toast } = useSpacesStore.getState();
  try {
    // Awaited inside `try`, so that a rejected copy reaches the `catch`.
    await copyText(text);
    toast(copiedText, 'success');
  } catch {
    toast(t('spaces.ui.copyFailed'));
  }
}
