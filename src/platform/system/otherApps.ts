import { Linking } from 'react-native';

/** Opens an address such as `upi:` in the app for it. Returns false if there is no such app. */
export const openApp = (address: string): Promise<boolean> =>
  Linking.openURL(address).then(
    () => true,
    () => false,
  );

/** Opens web pages, email addresses and phone numbers, for which every device has an app. */
export const openLink = (address: string): void => void openApp(address);
