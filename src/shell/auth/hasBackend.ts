import { isSupabaseConfigured } from '@/core/backend';
import { t } from '@/i18n/translate';
import { notify } from '@/ui/dialogs';

/**
 * Called before everything that needs an account. If this build has no server, shows a message and
 * returns false.
 */
export function hasBackend(): boolean {
  if (!isSupabaseConfigured) notify(t('auth.notConfigured'), t('auth.notConfiguredBody'));
  return isSupabaseConfigured;
}
