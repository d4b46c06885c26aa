import { Text } from 'react-native';
import type * as phone from './WebAddress';

/**
 * Uses no invisible characters for the direction. In browsers, people can copy the text, and an
 * address with such characters doesn't open.
 */
export const WebAddress: typeof phone.WebAddress = ({ children }) => (
  <Text {...LEFT_TO_RIGHT}>{children}</Text>
);

/** Missing in React Native's types. */
const LEFT_TO_RIGHT: object = { dir: 'ltr' };
