import { createContext, runInContext } from 'node:vm';
import { vi } from 'vitest';
import type { Phone } from './phone.ts';

/** The page in the web view that the app shows: no more of one than its scripts and its address. */
export async function pageInWebView(phone: Phone) {
  const { views, system } = phone;
  const view = await vi.waitUntil(
    () => views.visible().find(({ type }) => type === 'RNCWebView'),
    10_000,
  );
  let location = new URL(view.props.newSource.uri);
  const page = createContext({
    get location() {
      return location;
    },
    addEventListener() {},
    ReactNativeWebView: {
      postMessage: (data: string) => views.send(view, 'Message', { url: location.origin, data }),
    },
  });
  const runs = (script: string) => runInContext(script, page);
  runs(`var window = this; ${view.props.injectedJavaScriptBeforeContentLoaded}`);
  views.commands.set(view.tag, (name, [script]) => name === 'injectJavaScript' && runs(script));

  return {
    runs,
    /** Gives whether the app lets it. */
    followsLink: (url: string) =>
      new Promise<boolean>((resolve) => {
        const lockIdentifier = system.webViewLocks.size + 1;
        system.webViewLocks.set(lockIdentifier, resolve);
        views.send(view, 'ShouldStartLoadWithRequest', { url, lockIdentifier });
      }),
    /** About this, Android does not ask the app. */
    postsFormTo(url: string) {
      location = new URL(url);
    },
  };
}
