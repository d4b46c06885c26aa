import {
  type ComponentProps,
  type ComponentRef,
  type ReactNode,
  type Ref,
  useRef,
  useState,
} from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import WebView from 'react-native-webview';
import { HaluDevice, nativeView } from '../haluDevice';

interface GuestViewProps extends ComponentProps<typeof WebView> {
  ref?: Ref<WebView<object>>;
  frameStyle: StyleProp<ViewStyle>;
}

/**
 * A web view for somebody else's page. The package has no setting that keeps a page from what Halu
 * itself may use, so the page gets in only after our Kotlin has taken that away.
 */
export function GuestView({ frameStyle, source, onLoadEnd, ...props }: GuestViewProps): ReactNode {
  const frame = useRef<ComponentRef<typeof View>>(null);
  const [isConfined, setConfined] = useState(false);

  async function confine() {
    try {
      await HaluDevice.confineWebView(nativeView(frame.current));
      setConfined(true);
    } catch (error) {
      console.warn('[GuestView] the page stays out:', error);
    }
  }

  return (
    <View ref={frame} collapsable={false} style={[CLIPPED, frameStyle]}>
      <WebView
        {...props}
        // What this list lacks, the package hands to other apps unasked, whatever its scheme.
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
