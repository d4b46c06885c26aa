import {
  type ComponentProps,
  type ComponentRef,
  type ReactNode,
  type Ref,
  useRef,
  useState,
} from 'react';
import { AccessibilityInfo, type StyleProp, View, type ViewStyle } from 'react-native';
import WebView from 'react-native-webview';
import { HaluDevice, nativeView } from '../haluDevice';
import { steadyNow } from '../system/steadyClock';

type Navigation = Parameters<
  NonNullable<ComponentProps<typeof WebView>['onShouldStartLoadWithRequest']>
>[0];

interface GuestViewProps
  extends Omit<ComponentProps<typeof WebView>, 'onShouldStartLoadWithRequest'> {
  ref?: Ref<WebView<object>>;
  frameStyle: StyleProp<ViewStyle>;
  /** Whether an address may be shown in this view. */
  mayLoad(navigation: Navigation): boolean;
  /**
   * Opens any other address outside this view. Only called after a tap, never for the page's own
   * navigation.
   */
  onLink(url: string): void;
}

/** How long after a touch a navigation still counts as caused by it. */
const TOUCH_LIFE_MS = 2000;

/**
 * A web view for somebody else's page. The package can't stop a page from using the permissions
 * that Halu has. So the page is loaded only after our native module has removed that access.
 */
export function GuestView(props: GuestViewProps): ReactNode {
  const { frameStyle, source, onLoadEnd, mayLoad, onLink, ...others } = props;
  const frame = useRef<ComponentRef<typeof View>>(null);
  const touchedAt = useRef(Number.NEGATIVE_INFINITY);
  const [isConfined, setConfined] = useState(false);

  async function confine() {
    try {
      await HaluDevice.confineWebView(nativeView(frame.current));
      setConfined(true);
    } catch (error) {
      console.warn('[GuestView] page not loaded, could not restrict its web view:', error);
    }
  }

  /** Screen readers open links without a touch event. */
  async function followLink(url: string) {
    const wasTouched = steadyNow() - touchedAt.current < TOUCH_LIFE_MS;
    // Each touch can open only one page.
    touchedAt.current = Number.NEGATIVE_INFINITY;
    if (wasTouched || (await AccessibilityInfo.isScreenReaderEnabled())) onLink(url);
  }

  function noteTouch() {
    touchedAt.current = steadyNow();
  }

  return (
    <View
      ref={frame}
      collapsable={false}
      onTouchStart={noteTouch}
      onTouchEnd={noteTouch}
      style={[CLIPPED, frameStyle]}
    >
      <WebView
        {...others}
        onShouldStartLoadWithRequest={(navigation) => {
          if (mayLoad(navigation)) return true;
          if (navigation.isTopFrame !== false) void followLink(navigation.url);
          return false;
        }}
        // The package opens addresses that are missing in this list in other apps, without asking
        // and whatever their scheme. So list all of them, and decide in
        // `onShouldStartLoadWithRequest`.
        originWhitelist={EVERYWHERE}
        incognito
        allowFileAccess={false}
        setSupportMultipleWindows={false}
        javaScriptCanOpenWindowsAutomatically={false}
        mixedContentMode="never"
        allowsLinkPreview={false}
        mediaPlaybackRequiresUserAction
        geolocationEnabled={false}
        source={isConfined ? source : BLANK}
        onLoadEnd={isConfined ? onLoadEnd : confine}
      />
    </View>
  );
}

const CLIPPED = { overflow: 'hidden' } as const;
const EVERYWHERE = ['*'];
const BLANK = { uri: 'about:blank' };
