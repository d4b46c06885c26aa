import { Text } from 'react-native';
import type * as phone from './WebAddress';

/** Without signs in the text: people can copy it here, and browsers open no address with them. */
export const WebAddress: typeof phone.WebAddress = ({ children }) => (
  <Text {...LEFT_TO_RIGHT}>{children}</Text>
);

/** React Native's types do not know it. */
const LEFT_TO_RIGHT: object = { dir: 'ltr' };
