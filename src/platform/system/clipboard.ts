import { setStringAsync } from 'expo-clipboard';

/** Fails where the text could not be copied: browsers refuse it long after the press. */
export async function copyText(text: string): Promise<void> {
  if (!(await setStringAsync(text))) throw new Error('The text could not be copied');
}
