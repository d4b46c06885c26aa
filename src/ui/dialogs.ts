import { t } from '@/i18n/translate';
import { type DialogButton, showDialog } from '@/platform/dialogs';

/** Tells the person something; nothing follows. */
export function notify(title: string, message?: string): void {
  showDialog({ title, message });
}

export interface ConfirmOptions {
  title: string;
  message: string;
  confirmLabel: string;
  destructive?: boolean;
  /** Runs only after a press on the confirming button. Reports its own failures. */
  onConfirm: () => void;
}

export async function confirmAction({
  title,
  message,
  confirmLabel,
  destructive,
  onConfirm,
}: ConfirmOptions): Promise<void> {
  const cancel: DialogButton = { label: t('common.cancel'), style: 'cancel' };
  const confirm: DialogButton = {
    label: confirmLabel,
    style: destructive ? 'destructive' : undefined,
  };
  const pressed = await showDialog({ title, message, buttons: [cancel, confirm] });
  if (pressed === confirm) onConfirm();
}
