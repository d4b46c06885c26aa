import { friendlyError } from '@/core/backend';
import { type TextKey, t } from '@/i18n/translate';
import { notify } from './dialogs';

/** Whether the work was done. If it was not, the person is told. */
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
