import type { ComponentProps } from 'react';
import { StyleSheet } from 'react-native';
import { TextField } from '@/ui/TextField';

/** A text field that, without a label, is called by its placeholder, and may have several lines. */
export function Field(props: ComponentProps<typeof TextField>) {
  return (
    <TextField
      aria-label={props.label ?? props.placeholder}
      style={props.multiline && styles.lines}
      {...props}
    />
  );
}

/** For addresses and other texts that a keyboard must not improve. */
export const AS_TYPED = { autoCapitalize: 'none', autoCorrect: false } as const;

const styles = StyleSheet.create({
  lines: { minHeight: 76, paddingVertical: 14, textAlignVertical: 'top' },
});
