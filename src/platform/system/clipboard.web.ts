import type * as phone from './clipboard';

export const copyText: typeof phone.copyText = async (text) => {
  try {
    // Without HTTPS, `navigator.clipboard` is missing.
    await navigator.clipboard.writeText(text);
  } catch (cause) {
    // The browser's own message is in English and too technical.
    throw new Error('The text could not be copied', { cause });
  }
};
export const copySecret = copyText;
