import { requireNativeModule } from 'expo';
import { findNodeHandle } from 'react-native';

interface NativeView {
  nativeTag: number | null;
}

/** The native module in `modules/halu-device`. */
export const HaluDevice = requireNativeModule<{
  msSinceStart(): number;
  drawMarks(): void;
  confineWebView(frame: NativeView): Promise<void>;
  showKeyboard(window: NativeView): Promise<void>;
  isOwnUpdate(uri: string): Promise<boolean>;
}>('HaluDevice');

/** The form in which the module's functions accept a view. */
export const nativeView = (view: Parameters<typeof findNodeHandle>[0]): NativeView => ({
  nativeTag: findNodeHandle(view) ?? null,
});
