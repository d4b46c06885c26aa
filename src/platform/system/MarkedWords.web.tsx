/*
 * Highlights words with a styled `Text`, without side padding when only part of a word is marked.
 */
import { Text } from 'react-native';
import type * as phone from './MarkedWords';

export const MarkedWords: typeof phone.MarkedWords = ({ color, isWithinWord, children }) => (
  <Text
    style={{ paddingHorizontal: isWithinWord ? 0 : 3, borderRadius: 3, backgroundColor: color }}
  >
    {children}
  </Text>
);
