import type { KeyboardEvent } from 'react';
import { StyleSheet, Text, TextInput, type TextInputProps, View } from 'react-native';
import type * as phone from './MessageInput';
import { canHover } from './useLayout';

export type { InputRef } from './MessageInput';

/** Browsers give a field the height that its text needs only where that text also stands beside it. */
export const MessageInput: typeof phone.MessageInput = ({
  inputRef,
  onSubmit,
  style,
  ...props
}) => {
  const onKeyPress = (event: KeyboardEvent) => {
    // While a word is being composed, the key only ends the word.
    const isSubmit = event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing;
    if (!onSubmit || !isSubmit || !canHover()) return;
    event.preventDefault();
    onSubmit();
  };
  return (
    <View style={styles.box}>
      <Text aria-hidden style={[style, styles.measure]}>
        {`${props.value}\u200b`}
      </Text>
      <TextInput
        ref={inputRef}
        multiline
        {...props}
        onKeyPress={onKeyPress as unknown as TextInputProps['onKeyPress']}
        style={[style, StyleSheet.absoluteFill]}
      />
    </View>
  );
};

const styles = StyleSheet.create({
  box: { flex: 1 },
  measure: { visibility: 'hidden', overflow: 'hidden' } as object,
});
