import { setStringAsync } from 'expo-clipboard';

/** Fails if the text can't be copied. Browsers allow copying only shortly after a click. */
export const copyText = (text: string): Promise<void> => copy(text, false);

/** Copies a secret. Android hides it in previews, and asks keyboards not to store it. */
export const copySecret = (secret: string): Promise<void> => copy(secret, true);

async function copy(text: string, isSensitive: boolean) {
  if (!(await setStringAsync(text, { android: { isSensitive } })))
    throw new Error('The text could not be copied');
}
