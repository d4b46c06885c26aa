import { t } from '@/i18n/translate';
import { showDialog } from '@/platform/system/dialogs';
import { confirmAction as ask } from './confirmAction';

/** Shows a message with a single button that closes it. */
export function notify(title: string, message?: string): void {
  showDialog({ title, message, buttons: [{ label: t('common.gotIt') }] });
}

export interface ConfirmOptions {
  title: string;
  message: string;
  confirmLabel: string;
  destructive?: boolean;
  /** Runs only after a press on the confirming button. Has to report its own errors. */
  onConfirm: () => void;
}

export async function confirmAction({
  title,
  message,
  confirmLabel,
  destructive,
  onConfirm,
}: ConfirmOptions): Promise<void> {
  if (await ask(title, message, confirmLabel, destructive)) onConfirm();
}
