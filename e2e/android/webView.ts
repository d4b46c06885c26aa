import { createContext, runInContext } from 'node:vm';
import { vi } from 'vitest';
import type { Phone } from './phone.ts';

/** Simulates the page in the app's visible web view, with only its scripts and its URL. */
export async function pageInWebView(phone: Phone, patienceMs = 10_000) {
  const { views, system } = phone;
  const view = await vi.waitUntil(
    () =>
      views
        .visible()
        .find(({ type, props }) => type === 'RNCWebView' && props.newSource.uri !== 'about:blank'),
    patienceMs,
  );
  let location = new URL(view.props.newSource.uri);
  const page = createContext({
    get location() {
      return location;
    },
    addEventListener() {},
    localStorage: {
      getItem: (name: string) => system.webStorage.get(name) ?? null,
      setItem: (name: string, value: string) => void system.webStorage.set(name, value),
    },
    ReactNativeWebView: {
      postMessage: (data: string) => views.send(view, 'Message', { url: location.origin, data }),
    },
  });
  const runs = (script: string) => runInContext(script, page);
  runs(`var window = this; ${view.props.injectedJavaScriptBeforeContentLoaded}`);
  views.commands.set(view.tag, (name, [script]) => name === 'injectJavaScript' && runs(script));

  return {
    runs,
    /** Whether the page can use the microphone, camera, location and "Downloads" if Halu may. */
    hasRightsOfHalu: !system.confined.has(view.tag),
    isTouched: () => phone.touches(view),
    /** Follows a link. Returns whether the app lets the web view load it. */
    followsLink: (url: string) =>
      new Promise<boolean>((resolve) => {
        const lockIdentifier = system.webViewLocks.size + 1;
        system.webViewLocks.set(lockIdentifier, resolve);
        views.send(view, 'ShouldStartLoadWithRequest', { url, lockIdentifier });
      }),
    /** Changes the page's URL by submitting a form, for which Android doesn't ask the app. */
    postsFormTo(url: string) {
      location = new URL(url);
    },
  };
}
