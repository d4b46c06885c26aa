import { useEffect, useState } from 'react';
import { copyText } from '@/platform/system/clipboard';
import { shareText } from '@/ui/shareLink';

const COPIED_MS = 2000;

/**
 * For a button that copies a text and confirms it for a moment.
 *
 * @param put Use `copySecret` for texts that nobody else may see.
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
      // Ignore errors, because the text is on the screen and can be selected there.
      () => {},
    );

  /** Opens the system's share sheet. Without one, the text is copied. */
  async function share(message: string) {
    if (!(await shareText({ message }))) await copy();
  }

  return { copied, copy, share };
}
