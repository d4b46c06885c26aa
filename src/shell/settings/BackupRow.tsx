/*
 * Sums up the state of the backup in one line of text and leads to the backup screen.
 */
import dayjs from 'dayjs';
import { router } from 'expo-router';
import { useBackupStatus } from '@/backup/backupStore';
import { useAuthStore } from '@/core/auth/authStore';
import { type Phrase, useTx } from '@/i18n/phrases';
import { useLanguageStore, useT } from '@/i18n/translate';
import { Row } from '@/ui/list/Row';

export function BackupRow() {
  const t = useT();
  const tx = useTx();
  const language = useLanguageStore((state) => state.language);
  const userId = useAuthStore(({ user }) => user?.id);
  const { methods, lastBackupAt, autoDaily, waitsFor, failure } = useBackupStatus(userId);
  const date = lastBackupAt
    ? dayjs(lastBackupAt).locale(language).format('D MMM, h:mm A')
    : t('settings.backupNever');
  // Waiting wins over a failure, so an older failure is not shown while the backup waits for
  // something.
  const problem = waitsFor ? t('settings.backupWaits') : failure && tx(failure.reason as Phrase);
  // A problem counts only if daily backups are on; otherwise the date of the last one is shown.
  // Without any method, the row says "off" whatever this text is.
  const state = (autoDaily && problem) || t('settings.backupOn', { date });
  return (
    <Row
      icon="cloudUp"
      label={t('settings.backup')}
      sublabel={methods.length > 0 ? state : t('common.off')}
      onPress={() => router.navigate('/backup')}
    />
  );
}
