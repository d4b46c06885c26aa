import { isSupabaseConfigured } from '@/core/backend';
import { t } from '@/i18n/translate';
import { notify } from '@/ui/dialogs';

/** Asked before everything that needs an account; where there can be none, the person is told. */
export function hasBackend(): boolean {
  if (!isSupabaseConfigured) notify(t('auth.notConfigured'), t('auth.notConfiguredBody'));
  return isSupabaseConfigured;
}
