import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Spinner } from '@/ui/Spinner';

/** A spinner with the size of an icon button. */
export function ButtonSpinner() {
  const t = useT();
  const { c } = useTheme();
  return <Spinner aria-label={t('common.loading')} color={c.accent} style={{ padding: 12 }} />;
}
