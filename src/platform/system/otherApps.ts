import { Linking } from 'react-native';

/** Hands an address to the app that is there for its kind, such as `upi:`; false when there is none. */
export const openApp = (address: string): Promise<boolean> =>
  Linking.openURL(address).then(
    () => true,
    () => false,
  );

/** For pages, mail and phone numbers, for which every device has something. */
export const openLink = (address: string): void => void openApp(address);
