import type * as phone from './dialogs';
import { useWebDialog } from './webDialog';

let lastId = 0;

export const showDialog: typeof phone.showDialog = async (dialog) => {
  const { hasHost, push } = useWebDialog.getState();
  if (!hasHost) return askBrowser(dialog);
  return new Promise((resolve) => push({ ...dialog, id: ++lastId, resolve }));
};

/** The browser's own dialogs only have "OK", or "OK" and "Cancel". */
function askBrowser({ title, message, buttons }: phone.Dialog) {
  const text = message ? `${title}\n\n${message}` : title;
  const confirming = buttons.find(({ style }) => style !== 'cancel') ?? null;
  if (buttons.length > 1) return globalThis.confirm?.(text) ? confirming : null;
  globalThis.alert?.(text);
  return confirming;
}
