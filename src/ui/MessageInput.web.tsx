import { type FocusEvent, type KeyboardEvent, useRef } from 'react';
import { StyleSheet, Text, TextInput, type TextInputProps, View } from 'react-native';
import { isComposing } from './isComposing';
import type * as phone from './MessageInput';
import { canHover } from './useLayout';

export type { InputRef } from './MessageInput';

/**
 * Browsers don't adapt the height of a text field to its text. So a hidden copy of the text sets
 * the height.
 */
export const MessageInput: typeof phone.MessageInput = ({
  inputRef,
  onSubmit,
  style,
  ...props
}) => {
  const onKeyPress = (event: KeyboardEvent) => {
    const isSubmit = event.key === 'Enter' && !event.shiftKey && !isComposing(event.nativeEvent);
    if (!onSubmit || !isSubmit || !canHover()) return;
    event.preventDefault();
    // If Enter is still held after saving an edit, it would also send the draft that is back in the
    // field.
    if (!event.nativeEvent.repeat) onSubmit();
  };
  // Browsers put the caret before text that was not typed into the field, such as a draft or an
  // emoji. In that case, move it to the end.
  const textWhenLeft = useRef('');
  const onFocus = ({ target }: FocusEvent<HTMLTextAreaElement>) => {
    const { value } = target;
    if (value !== textWhenLeft.current) target.setSelectionRange(value.length, value.length);
  };
  const onBlur = ({ target }: FocusEvent<HTMLTextAreaElement>) => {
    textWhenLeft.current = target.value;
  };
  return (
    <View style={styles.box}>
      <Text aria-hidden style={[style, styles.measure]}>
        {`${props.value || props.placeholder || ''}\u200b`}
      </Text>
      <TextInput
        ref={inputRef}
        multiline
        {...props}
        {...({ onKeyPress, onFocus, onBlur } as unknown as TextInputProps)}
        style={[style, StyleSheet.absoluteFill]}
      />
    </View>
  );
};

const styles = StyleSheet.create({
  box: { flex: 1 },
  measure: { visibility: 'hidden', overflow: 'hidden' } as object,
});
