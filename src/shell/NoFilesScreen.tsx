import { useT } from '@/i18n/translate';
import { EmptyState } from '@/ui/EmptyState';
import { Screen } from '@/ui/Screen';

/** All that is shown in a browser's window that keeps no files. */
export function NoFilesScreen() {
  const t = useT();
  return (
    <Screen>
      <EmptyState icon="lock" title={t('brand.noFiles')} body={t('brand.noFilesBody')} />
    </Screen>
  );
}
