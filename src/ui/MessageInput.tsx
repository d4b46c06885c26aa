import type { ComponentProps, ComponentRef, RefObject } from 'react';
import { TextInput } from 'react-native';

export type InputRef = RefObject<ComponentRef<typeof TextInput> | null>;

interface MessageInputProps extends ComponentProps<typeof TextInput> {
  inputRef?: InputRef;
  /**
   * Called for the Enter key on a computer. Without `onSubmit`, and on a phone, Enter starts a new
   * line.
   */
  onSubmit?: () => void;
}

/** A text field that grows with its text, up to the `maxHeight` of its style. */
export function MessageInput({ inputRef, onSubmit: _, ...props }: MessageInputProps) {
  return <TextInput ref={inputRef} multiline {...props} />;
}
