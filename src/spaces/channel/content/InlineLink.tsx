import type { KeyboardEvent } from 'react';
import { Text, type TextProps } from 'react-native';

/** A part of a text that can be tapped. Without `onPress` it is plain text. */
export function InlineLink({
  onPress,
  ...props
}: Omit<TextProps, 'onPress'> & { onPress?: () => void }) {
  if (!onPress) return <Text {...props} />;
  // Browsers handle the Enter key only for links with an address.
  const keys = {
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'Enter') return;
      event.stopPropagation();
      onPress();
    },
  };
  return <Text role="link" onPress={onPress} {...keys} {...props} />;
}
