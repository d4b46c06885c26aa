import { ActivityIndicator } from 'react-native';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';

/** Takes the room of an icon button. */
export function Spinner() {
  const t = useT();
  const { c } = useTheme();
  return (
    <ActivityIndicator aria-label={t('common.loading')} color={c.accent} style={{ padding: 12 }} />
  );
}
