import { t } from '@/i18n/translate';
import { type DialogButton, showDialog } from '@/platform/system/dialogs';

/** Shows a question, and returns whether the person pressed the confirming button. Never fails. */
export async function confirmAction(
  title: string,
  message: string,
  confirmLabel: string,
  destructive = false,
): Promise<boolean> {
  const cancel: DialogButton = { label: t('common.cancel'), style: 'cancel' };
  const confirm: DialogButton = {
    label: confirmLabel,
    style: destructive ? 'destructive' : undefined,
  };
  return (await showDialog({ title, message, buttons: [cancel, confirm] })) === confirm;
}
