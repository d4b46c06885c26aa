import { processColor } from 'react-native';
// biome-ignore lint/suspicious/noReactNativeDeepImports: The package has no other way in.
import requireNativeTextEffect from 'react-native/Libraries/Text/requireNativeTextEffect';
import { HaluDevice } from '../haluDevice';

HaluDevice.drawMarks();
const Mark = requireNativeTextEffect<{ color: ReturnType<typeof processColor> }>('mark');

interface MarkedWordsProps {
  color: string;
  /** Letters of a word have no room around them. */
  isWithinWord?: boolean;
  children: string;
}

/**
 * Within a text, words on a colour of their own. Android gives such words neither round corners, which
 * our Kotlin draws, nor padding: a narrow space keeps them from the edges.
 */
export function MarkedWords({ color, isWithinWord, children }: MarkedWordsProps) {
  return (
    <Mark color={processColor(color)}>{isWithinWord ? children : `\u202F${children}\u202F`}</Mark>
  );
}
