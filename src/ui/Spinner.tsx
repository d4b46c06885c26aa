import { ActivityIndicator, type ActivityIndicatorProps } from 'react-native';
import { useT } from '@/i18n/translate';

/** An activity indicator with a label for screen readers. */
export function Spinner(props: ActivityIndicatorProps) {
  const t = useT();
  return <ActivityIndicator aria-label={t('common.loading')} {...props} />;
}
