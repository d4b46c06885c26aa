import { useEffect, useRef } from 'react';
import type { GuestPageProps } from './GuestPage';

/**
 * A browser can't inject a script into the frame, so the page has to bring its own. The frame can
 * also move to another site. Messages from there are ignored, and no answer is sent there.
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
      // Without its own origin, the page couldn't be told apart from a site that it has moved to.
      sandbox="allow-scripts allow-same-origin allow-forms"
      referrerPolicy="no-referrer"
      {...WITHOUT_COOKIES}
      src={url}
      style={{ flex: 1, width: '100%', border: 0, background: '#FFFFFF' }}
    />
  );
}

/** Missing in React's types. */
const WITHOUT_COOKIES: object = { credentialless: 'true' };
