import { ActivityIndicator, type ActivityIndicatorProps } from 'react-native';
import { useT } from '@/i18n/translate';

/** Turns while the person waits, and says so to those who listen. */
export function Spinner(props: ActivityIndicatorProps) {
  const t = useT();
  return <ActivityIndicator aria-label={t('common.loading')} {...props} />;
}
