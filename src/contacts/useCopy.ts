import { useEffect, useState } from 'react';
import { copyText } from '@/platform/system/clipboard';
import { shareText } from '@/ui/shareLink';

const COPIED_MS = 2000;

/**
 * For a button that copies a text, and says so for a moment.
 *
 * @param put `copySecret` for what nobody else may see
 */
export function useCopy(text: string, put = copyText) {
  const [copied, setCopied] = useState(false);

  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);

  const copy = () =>
    put(text).then(
      () => setCopied(true),
      // The text is on the screen, where it can be selected.
      () => {},
    );

  /** Where nothing can be shared, the text is copied. */
  async function share(message: string) {
    if (!(await shareText({ message }))) await copy();
  }

  return { copied, copy, share };
}
