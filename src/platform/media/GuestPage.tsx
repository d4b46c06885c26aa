import { type ReactNode, useRef } from 'react';
import type WebView from 'react-native-webview';
import { openLink } from '../system/otherApps';
import { GuestView } from './GuestView';

export interface GuestPageProps<Answer> {
  url: string;
  title: string;
  /** Runs before the page's own scripts, where the device allows that. */
  script: string;
  /** Whether an address belongs to the page. Others are neither loaded nor listened to. */
  isOwnAddress: (address: string) => boolean;
  /** Gives what to answer, or null for nothing. */
  onMessage: (message: unknown) => Promise<Answer | null>;
  /** The script that hands an answer over, where the page can get it in no other way. */
  answerScript: (answer: Answer) => string;
}

/** Somebody else's web page, which keeps nothing and can do nothing but talk to its host. */
export function GuestPage<Answer>(props: GuestPageProps<Answer>): ReactNode {
  const { url, title, script, isOwnAddress, onMessage, answerScript } = props;
  const view = useRef<WebView<object>>(null);
  const hasLoaded = useRef(false);
  return (
    <GuestView
      ref={view}
      source={{ uri: url }}
      aria-label={title}
      mayLoad={({ url: target }) => isOwnAddress(target)}
      onLink={(target) => /^https:\/\//i.test(target) && openLink(target)}
      injectedJavaScriptBeforeContentLoaded={script}
      onMessage={async ({ nativeEvent }) => {
        const answer = isOwnAddress(nativeEvent.url) ? await onMessage(nativeEvent.data) : null;
        if (answer) view.current?.injectJavaScript(answerScript(answer));
      }}
      onLoadEnd={() => {
        // The blank page before it is nothing to go back to.
        if (!hasLoaded.current) view.current?.clearHistory?.();
        hasLoaded.current = true;
      }}
      frameStyle={FILLING}
      style={{ backgroundColor: '#FFFFFF' }}
    />
  );
}

const FILLING = { flex: 1 } as const;
