import { useEffect, useRef } from 'react';
import type { GuestPageProps } from './GuestPage';

/**
 * No script can be put into a frame, so the page brings it. Nor can a frame be kept from moving to
 * another site: what it says from there is not heard, and no answer reaches it there.
 */
export function GuestPage<Answer>({ url, title, onMessage }: GuestPageProps<Answer>) {
  const frame = useRef<HTMLIFrameElement>(null);

  useEffect(() => {
    const { origin } = new URL(url);
    async function listen(event: MessageEvent) {
      if (event.source !== frame.current?.contentWindow || event.origin !== origin) return;
      const answer = await onMessage(event.data);
      if (answer) frame.current?.contentWindow?.postMessage(answer, origin);
    }
    addEventListener('message', listen);
    return () => removeEventListener('message', listen);
  }, [url, onMessage]);

  return (
    <iframe
      ref={frame}
      title={title}
      // Without its own origin, the page could not be told from one that it has moved to.
      sandbox="allow-scripts allow-same-origin allow-forms"
      referrerPolicy="no-referrer"
      {...WITHOUT_COOKIES}
      src={url}
      style={{ flex: 1, width: '100%', border: 0, background: '#FFFFFF' }}
    />
  );
}

/** React's types do not know it. */
const WITHOUT_COOKIES: object = { credentialless: 'true' };
