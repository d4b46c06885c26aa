import { Linking } from 'react-native';
import { t } from '@/i18n/translate';
import { notify } from '@/ui/dialogs';

/**
 * Opens the address outside the app. If that fails, shows the address, so that the person can open
 * it elsewhere.
 */
export const openDownload = (url: string): Promise<void> =>
  Linking.openURL(url).catch(() => notify(t('apps.openFailed'), url));
