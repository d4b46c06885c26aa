import { Linking } from 'react-native';
import { t } from '@/i18n/translate';
import { notify } from '@/ui/dialogs';

/** Outside the app. Where nothing opens it, the person gets the address to take elsewhere. */
export const openDownload = (url: string): Promise<void> =>
  Linking.openURL(url).catch(() => notify(t('apps.openFailed'), url));
