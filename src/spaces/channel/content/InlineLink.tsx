import type { KeyboardEvent } from 'react';
import { Text, type TextProps } from 'react-native';

/** Words within a text that can be pressed. Without `onPress` they are only words. */
export function InlineLink({
  onPress,
  ...props
}: Omit<TextProps, 'onPress'> & { onPress?: () => void }) {
  if (!onPress) return <Text {...props} />;
  // Browsers let the Enter key press only what has an address.
  const keys = {
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'Enter') return;
      event.stopPropagation();
      onPress();
    },
  };
  return <Text role="link" onPress={onPress} {...keys} {...props} />;
}
