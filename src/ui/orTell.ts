import { friendlyError } from '@/core/backend';
import { type TextKey, t } from '@/i18n/translate';
import { notify } from './dialogs';

/**
 * Waits for the work, and returns whether it succeeded. If it failed, shows the reason in a dialog.
 */
export async function orTell(
  failure: TextKey,
  work: Promise<unknown>,
  fallback?: string,
): Promise<boolean> {
  try {
    await work;
    return true;
  } catch (error) {
    notify(t(failure), friendlyError(error, fallback));
    return false;
  }
}
