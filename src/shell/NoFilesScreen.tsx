import { useT } from '@/i18n/translate';
import { EmptyState } from '@/ui/EmptyState';
import { Screen } from '@/ui/Screen';

/** Shown in a browser window that can't store files, such as a private one. */
export function NoFilesScreen() {
  const t = useT();
  return (
    <Screen>
      <EmptyState icon="lock" title={t('brand.noFiles')} body={t('brand.noFilesBody')} />
    </Screen>
  );
}
