/*
 * Takes the place of the bot form in a demo session.
 */
import { useT } from '@/i18n/translate';
import { EmptyState } from '@/ui/EmptyState';

export function NoBotsInDemo() {
  const t = useT();
  return <EmptyState icon="bot" title={t('settings.bots')} body={t('bots.demo')} />;
}
