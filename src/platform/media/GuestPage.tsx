import { type ReactNode, useRef } from 'react';
import type WebView from 'react-native-webview';
import { openLink } from '../system/otherApps';
import { GuestView } from './GuestView';

export interface GuestPageProps<Answer> {
  url: string;
  title: string;
  /** Runs before the page's own scripts, on devices that support it. */
  script: string;
  /**
   * Whether an address belongs to the page. Other addresses are not loaded, and their messages are
   * ignored.
   */
  isOwnAddress: (address: string) => boolean;
  /** Returns the answer, or null for no answer. */
  onMessage: (message: unknown) => Promise<Answer | null>;
  /** Returns a script that delivers an answer, for platforms without another way. */
  answerScript: (answer: Answer) => string;
}

/**
 * Shows a web page of somebody else. The page can store nothing, and can only exchange messages
 * with Halu.
 */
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
        // Removes the blank page from the history, so that "back" doesn't return to it.
        if (!hasLoaded.current) view.current?.clearHistory?.();
        hasLoaded.current = true;
      }}
      frameStyle={FILLING}
      style={{ backgroundColor: '#FFFFFF' }}
    />
  );
}

const FILLING = { flex: 1 } as const;
