import { type ReactNode, useRef } from 'react';
import { Linking } from 'react-native';
import { GuestView } from './GuestView';

interface AdFrameProps {
  html: string;
  /** Size of the page before scaling. */
  width: number;
  height: number;
  scale: number;
  /** The base for relative addresses in the page. */
  baseUrl: string;
}

export const canShowAds: boolean = true;

/** Shows the page of an advertisement, which can do nothing else than open links in the browser. */
export function AdFrame({ html, width, height, scale, baseUrl }: AdFrameProps): ReactNode {
  const isLoaded = useRef(false);

  return (
    <GuestView
      source={{ html, baseUrl }}
      scrollEnabled={false}
      onLoadEnd={() => {
        isLoaded.current = true;
      }}
      // Android asks only for the page itself, never for frames inside it.
      mayLoad={({ navigationType }) => !isLoaded.current && navigationType !== 'click'}
      onLink={openInBrowser}
      frameStyle={{ width: Math.floor(width * scale), height: Math.floor(height * scale) }}
      style={{
        flex: 0,
        width,
        height,
        backgroundColor: 'transparent',
        transform: [{ scale }],
        transformOrigin: 'top left',
      }}
    />
  );
}

function openInBrowser(url: string) {
  if (/^https?:\/\//i.test(url)) Linking.openURL(url).catch(() => {}); // Fails without a browser.
}
