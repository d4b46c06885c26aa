import { processColor } from 'react-native';
// biome-ignore lint/suspicious/noReactNativeDeepImports: The package has no other way in.
import requireNativeTextEffect from 'react-native/Libraries/Text/requireNativeTextEffect';
import { HaluDevice } from '../haluDevice';

HaluDevice.drawMarks();
const Mark = requireNativeTextEffect<{ color: ReturnType<typeof processColor> }>('mark');

interface MarkedWordsProps {
  color: string;
  /** Marks a part of a word, without space around it. */
  isWithinWord?: boolean;
  children: string;
}

/**
 * Highlights words within a text. Android's highlights have neither round corners, which our native
 * module draws, nor padding. A narrow space on each side replaces the padding.
 */
export function MarkedWords({ color, isWithinWord, children }: MarkedWordsProps) {
  return (
    <Mark color={processColor(color)}>{isWithinWord ? children : `\u202F${children}\u202F`}</Mark>
  );
}
