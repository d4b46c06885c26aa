import { type ReactNode, useRef } from 'react';
import { Linking } from 'react-native';
import { GuestView } from './GuestView';

interface AdFrameProps {
  html: string;
  /** Of the page, before it is scaled. */
  width: number;
  height: number;
  scale: number;
  /** What relative addresses in the page begin with. */
  baseUrl: string;
}

export const canShowAds: boolean = true;

/** The page of an advertisement, which can do nothing but show itself and open the browser. */
export function AdFrame({ html, width, height, scale, baseUrl }: AdFrameProps): ReactNode {
  const isLoaded = useRef(false);

  return (
    <GuestView
      source={{ html, baseUrl }}
      scrollEnabled={false}
      onLoadEnd={() => {
        isLoaded.current = true;
      }}
      // Android asks only about the page itself, never about the frames in it.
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
  if (/^https?:\/\//i.test(url)) Linking.openURL(url).catch(() => {}); // There is no browser.
}
