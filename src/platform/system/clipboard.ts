import { setStringAsync } from 'expo-clipboard';

/** Fails where the text could not be copied: browsers refuse it long after the press. */
export const copyText = (text: string): Promise<void> => copy(text, false);

/** Android shows it to nobody, and tells keyboards not to keep it. */
export const copySecret = (secret: string): Promise<void> => copy(secret, true);

async function copy(text: string, isSensitive: boolean) {
  if (!(await setStringAsync(text, { android: { isSensitive } })))
    throw new Error('The text could not be copied');
}
