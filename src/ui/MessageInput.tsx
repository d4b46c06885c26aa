import type { ComponentProps, ComponentRef, RefObject } from 'react';
import { TextInput } from 'react-native';

export type InputRef = RefObject<ComponentRef<typeof TextInput> | null>;

interface MessageInputProps extends ComponentProps<typeof TextInput> {
  inputRef?: InputRef;
  /** After the Enter key of a computer. Without it, and on a phone, that begins a new line. */
  onSubmit?: () => void;
}

/** Grows with its text, up to `maxHeight` of its style. */
export function MessageInput({ inputRef, onSubmit: _, ...props }: MessageInputProps) {
  return <TextInput ref={inputRef} multiline {...props} />;
}
