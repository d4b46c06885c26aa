/*
 * Stacks an optional label, a text input and an optional hint. Props that are not used for this
 * frame go on to the input, `ref` included, so the owner controls the input as if it stood alone.
 */
import type { ComponentRef, Ref } from 'react';
import {
  type StyleProp,
  Text,
  TextInput,
  type TextInputProps,
  View,
  type ViewStyle,
} from 'react-native';
import { MessageInput } from '@/ui/MessageInput';
import { SectionLabel } from './SectionLabel';
import { spacesStyles, useS } from './tokens';

interface FieldProps extends Omit<TextInputProps, 'style'> {
  label?: string;
  hint?: string;
  /** The style of the whole field, including its label and hint. */
  style?: StyleProp<ViewStyle>;
  ref?: Ref<ComponentRef<typeof TextInput>>;
}

export function Field({ label, hint, style, ...input }: FieldProps) {
  const S = useS();
  const styles = useStyles();
  // React remounts an input whose component changes, so switching `multiline` on a mounted field
  // can lose the focus and any uncontrolled text.
  const Input = input.multiline ? MessageInput : TextInput;

  // The accessible name and the placeholder colour stand before `{...input}`, so a caller can
  // replace them. The input's `style` stands after it and stays under the control of this
  // component.
  return (
    <View style={[styles.field, style]}>
      {label ? <SectionLabel style={styles.label}>{label}</SectionLabel> : null}
      <Input
        aria-label={label ?? input.placeholder}
        placeholderTextColor={S.text3}
        {...input}
        style={[styles.input, input.multiline && styles.lines]}
      />
      {hint ? <Text style={styles.hint}>{hint}</Text> : null}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  field: { gap: 6 },
  label: { color: S.text2 },
  input: {
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderRadius: 6,
    backgroundColor: S.bg0,
    color: S.text,
    fontSize: 15,
    outlineColor: S.accentLight,
    outlineOffset: -1,
  },
  lines: { minHeight: 84, textAlignVertical: 'top' },
  hint: { color: S.text3, fontSize: 12.5 },
}));
